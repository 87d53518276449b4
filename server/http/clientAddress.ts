import type { FastifyRequest } from 'fastify'
import { networkOf } from '../db/networkOf'

/** The address by which rate limits and fair queues count a client. */
export const clientAddress = (request: FastifyRequest): string => networkOf(request.ip)
