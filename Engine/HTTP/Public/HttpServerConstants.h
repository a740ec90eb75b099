#pragma once

/** The status codes that an HTTP server sends. */
enum class EHttpServerResponseCodes
{
	Unknown = 0,
	Ok = 200,
	Created = 201,
	Accepted = 202,
	NoContent = 204,
	BadRequest = 400,
	Denied = 401,
	Forbidden = 403,
	NotFound = 404,
	ServerError = 500,
	ServiceUnavail = 503,
};
