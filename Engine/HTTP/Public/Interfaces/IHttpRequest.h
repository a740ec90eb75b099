#pragma once

#include "CoreMinimal.h"

class IHttpRequest;
class IHttpResponse;

using FHttpRequestPtr = TSharedPtr<IHttpRequest, ESPMode::ThreadSafe>;
using FHttpRequestRef = TSharedRef<IHttpRequest, ESPMode::ThreadSafe>;
using FHttpResponsePtr = TSharedPtr<IHttpResponse, ESPMode::ThreadSafe>;

DECLARE_DELEGATE_ThreeParams(FHttpRequestCompleteDelegate, FHttpRequestPtr, FHttpResponsePtr, bool /*bConnectedSuccessfully*/);

/** An HTTP request. It is set up and completed on the game thread, and must not be changed once it is sent. */
class IHttpRequest : public TSharedFromThis<IHttpRequest, ESPMode::ThreadSafe>
{
public:
	virtual ~IHttpRequest() = default;
	virtual void SetURL(const FString& URL) = 0;
	virtual void SetVerb(const FString& Verb) = 0;
	virtual void SetHeader(const FString& Name, const FString& Value) = 0;
	/** Sets the body to the UTF-8 form of the text. */
	virtual void SetContentAsString(const FString& Content) = 0;
	/** Returns the delegate that runs once the request has ended. Without a connection it gets no response. */
	virtual FHttpRequestCompleteDelegate& OnProcessRequestComplete() = 0;
	/** Sends the request in the background. The request keeps itself alive until it has completed. */
	virtual bool ProcessRequest() = 0;
};
