/** Places of posts, as columns of `content`. */
export interface Place {
  place: string
  address: string
  lat: number
  lng: number
}

export const EAST_SHORE: Place = {
  place: '东岸会展中心',
  address: '上海市青浦区崧涵路 88 号',
  lat: 31.19,
  lng: 121.3,
}
