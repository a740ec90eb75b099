#pragma once

#include "Interfaces/IHttpRequest.h"

/** Creates HTTP and HTTPS requests. */
class ENGINE_API FHttpModule
{
public:
	static FHttpModule& Get();
	FHttpRequestRef CreateRequest();

private:
	FHttpModule();
};
