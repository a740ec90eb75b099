#pragma once

#include "Online/CoreOnline.h"
#include "Server/HTTPSharedDataTypes.h"

class FProperty;

/** Reads the headers and bodies of requests to the management interface. All input may be hostile. */
namespace HTTPUtilities
{
	/** Splits a header value such as "text/plain; charset=utf-8". An empty header leaves out_value unchanged; parsing stops at what does not fit. */
	TESSELLARIS_API void ParseHeaderValue( const FString& headerValue, FString& out_value, TMap<FString, FString>& out_attributes );

	/** Decodes text; an empty character set means ISO 8859-1. Returns false, and leaves out_text unchanged, for an unknown character set. */
	TESSELLARIS_API bool DecodeTextPayload( const TArray<uint8>& bytes, const FString& charset, FString& out_text );

	/** Builds the error for a request whose parameters are missing or invalid. The invalid ones map a name to what is wrong with it. */
	TESSELLARIS_API FKRServerErrorResponse CreateMissingParametersResponse(
		const TArray<FString>& missingParameters, const TMap<FString, FString>& invalidParameters, const TArray<FString>& additionalErrors );
}

/** The conventions that the management interface and its clients share. */
namespace DedicatedServerUtilities
{
	inline constexpr const TCHAR* ServerAPIBasePath = TEXT( "/api/v1" );

	/** Returns the name of a property on the wire. Prefixes are cut without regard to case or to word boundaries: "Index" becomes "dex". */
	TESSELLARIS_API FString ConvertPropertyNameForServerAPI( const FProperty* property );

	/** Reads the binary digits of net.DS.QueryMagicHeader. The magic holds the last 32 of them. Any thread may call this. */
	TESSELLARIS_API void GetServerQueryProtocolMagic( uint32& out_magic, int32& out_numBits );

	/** Returns the service's byte and the id's bytes in hexadecimal, or "INVALID". */
	TESSELLARIS_API FString AccountIdToString( const UE::Online::FAccountId& accountId );
	/** Reads what AccountIdToString wrote. Returns false if the text is neither "INVALID" nor a valid id. */
	TESSELLARIS_API bool StringToAccountId( const FString& text, UE::Online::FAccountId& out_accountId );
}
