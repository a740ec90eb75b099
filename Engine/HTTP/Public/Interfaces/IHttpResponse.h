#pragma once

#include "CoreMinimal.h"

/** The status codes that a client receives. */
namespace EHttpResponseCodes
{
	enum Type
	{
		Unknown = 0,
		Ok = 200,
		Created = 201,
		Accepted = 202,
		NoContent = 204,
		PartialContent = 206,
		BadRequest = 400,
		Denied = 401,
		Forbidden = 403,
		NotFound = 404,
		ServerError = 500,
		ServiceUnavail = 503,
	};

	inline bool IsOk(int32 StatusCode) { return StatusCode >= Ok && StatusCode <= PartialContent; }
}

/** A server's answer to an HTTP request. */
class IHttpResponse
{
public:
	virtual ~IHttpResponse() = default;
	virtual int32 GetResponseCode() const = 0;
	/** Returns the body, read as UTF-8. */
	virtual FString GetContentAsString() const = 0;
};
