/*
 * Sends HTTP requests with libcurl without blocking the game thread. FHttpModule initializes curl
 * once and hands out FCurlRequest objects. ProcessRequest runs the blocking Transfer on a thread
 * pool, where Receive collects the body in an FCurlResponse, and then passes the result to the
 * completion delegate on the game thread.
 */
#include "HttpModule.h"

#include "Async/Async.h"
#include "Containers/StringConv.h"
#include "Interfaces/IHttpResponse.h"

#include <curl/curl.h>

namespace
{
	constexpr long HttpTimeoutSeconds = 30;
	// 16 << 20 is 16 * 1,048,576 = 16,777,216 bytes; a body of exactly this size is still
	// accepted.
	constexpr size_t MaxHttpResponseBytes = 16 << 20;

	class FCurlResponse final : public IHttpResponse
	{
	public:
		int32 GetResponseCode() const override { return int32(Code); }
		FString GetContentAsString() const override
		{
			// The body has no terminating zero, so its length must be passed along.
			const FUTF8ToTCHAR Text(Body.GetData(), Body.Num());
			return FString(Text.Length(), Text.Get());
		}

		/** Appends received bytes to a response. Returns 0, which aborts the transfer, when the body grows too large. */
		static size_t Receive(char* Bytes, size_t, size_t Num, void* Response)
		{
			TArray<ANSICHAR>& Body = static_cast<FCurlResponse*>(Response)->Body;
			if (Body.Num() + Num > MaxHttpResponseBytes)
			{
				return 0;
			}
			Body.Append(Bytes, int32(Num));
			return Num;
		}

		long Code = 0;
		TArray<ANSICHAR> Body;
	};

	class FCurlRequest final : public IHttpRequest
	{
	public:
		void SetURL(const FString& InURL) override { URL = InURL; }
		void SetVerb(const FString& InVerb) override { Verb = InVerb; }
		void SetHeader(const FString& Name, const FString& Value) override { Headers.Add(Name, Value); }
		void SetContentAsString(const FString& InContent) override { Content = InContent; }
		FHttpRequestCompleteDelegate& OnProcessRequestComplete() override { return CompleteDelegate; }

		bool ProcessRequest() override
		{
			Async(EAsyncExecution::ThreadPool,
				[this, Self = AsShared()]
				{
					// Transfer runs in the capture list, which is evaluated on the pool thread;
					// inside the lambda's body it would block the game thread. Self holds a
					// reference through both steps.
					AsyncTask(ENamedThreads::GameThread,
						[this, Self, Response = Transfer()] { CompleteDelegate.ExecuteIfBound(Self, Response, Response.IsValid()); });
				});
			return true;
		}

	private:
		/** Sends the request and waits for the response. Returns null if none arrives. */
		FHttpResponsePtr Transfer() const
		{
			CURL* const Handle = URL.IsEmpty() ? nullptr : curl_easy_init();
			if (!Handle)
			{
				return nullptr;
			}
			curl_slist* HeaderList = nullptr;
			for (const auto& Header : Headers)
			{
				// Curl copies the string, so the temporary conversion may end with this statement.
				HeaderList = curl_slist_append(HeaderList, TCHAR_TO_UTF8(*(Header.Key + TEXT(": ") + Header.Value)));
			}
			const auto Response = MakeShared<FCurlResponse, ESPMode::ThreadSafe>();
			// Curl does not copy the data given to CURLOPT_POSTFIELDS, so this buffer must live
			// until the transfer has ended.
			const FTCHARToUTF8 Body(*Content, Content.Len());
			curl_easy_setopt(Handle, CURLOPT_URL, TCHAR_TO_UTF8(*URL));
			curl_easy_setopt(Handle, CURLOPT_PROTOCOLS_STR, "http,https");
			curl_easy_setopt(Handle, CURLOPT_CUSTOMREQUEST, TCHAR_TO_UTF8(*Verb));
			curl_easy_setopt(Handle, CURLOPT_HTTPHEADER, HeaderList);
			// Keeps curl from using signals for timeouts, which do not work well with several
			// threads.
			curl_easy_setopt(Handle, CURLOPT_NOSIGNAL, 1L);
			curl_easy_setopt(Handle, CURLOPT_TIMEOUT, HttpTimeoutSeconds);
			curl_easy_setopt(Handle, CURLOPT_WRITEFUNCTION, &FCurlResponse::Receive);
			curl_easy_setopt(Handle, CURLOPT_WRITEDATA, &Response.Get());
			if (Body.Length() > 0)
			{
				curl_easy_setopt(Handle, CURLOPT_POSTFIELDSIZE, long(Body.Length()));
				curl_easy_setopt(Handle, CURLOPT_POSTFIELDS, Body.Get());
			}
			// This is about the transfer and not the status: a 404 answer still gives a response,
			// while a timeout or an oversized body gives null.
			const bool bIsAnswered = curl_easy_perform(Handle) == CURLE_OK;
			// The code has to be read before the cleanup frees the handle, and the header list
			// must outlast the transfer.
			curl_easy_getinfo(Handle, CURLINFO_RESPONSE_CODE, &Response->Code);
			curl_easy_cleanup(Handle);
			curl_slist_free_all(HeaderList);
			return bIsAnswered ? FHttpResponsePtr(Response) : FHttpResponsePtr();
		}

		FString URL;
		FString Verb = TEXT("GET");
		TMap<FString, FString> Headers;
		FString Content;
		FHttpRequestCompleteDelegate CompleteDelegate;
	};
}

FHttpModule::FHttpModule() { curl_global_init(CURL_GLOBAL_DEFAULT); }

FHttpModule& FHttpModule::Get()
{
	static FHttpModule Module;
	return Module;
}

FHttpRequestRef FHttpModule::CreateRequest() { return MakeShared<FCurlRequest, ESPMode::ThreadSafe>(); }
