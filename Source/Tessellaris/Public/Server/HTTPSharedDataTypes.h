#pragma once

#include "CoreMinimal.h"
#include "HttpServerConstants.h"
#include "Interfaces/IHttpResponse.h"
#include "Misc/DateTime.h"
#include "Server/KRPrivilegeLevel.h"
#include "UObject/Class.h"
#include "HTTPSharedDataTypes.generated.h"

class FJsonObject;
class FKRRequestBodyPart;

/**
 * States the privilege level of a caller of the management interface. Its text is a base64 JSON payload, a dot and the fingerprint.
 *
 * Parsing proves nothing about the caller: the management server must check the fingerprint.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FServerAuthenticationToken
{
	GENERATED_BODY()

	FString ToString() const;
	/** Parses the text form. On failure, sets out_error and may leave the token partly filled. */
	bool FromString( const FString& text, FString& out_error );

	UPROPERTY( BlueprintReadOnly, SaveGame, Category = "Server" )
	EPrivilegeLevel PrivilegeLevel = EPrivilegeLevel::None;

	UPROPERTY( BlueprintReadOnly, SaveGame, Category = "Server" )
	FString Fingerprint;
};

/** Lets a player enter the server. It has the text form of FServerAuthenticationToken, with the issue date in whole seconds. */
USTRUCT()
struct TESSELLARIS_API FServerEntryToken
{
	GENERATED_BODY()

	FString ToString() const;
	/** Parses the text form. On failure, sets out_error and may leave the token partly filled. */
	bool FromString( const FString& text, FString& out_error );

	UPROPERTY()
	EPrivilegeLevel PrivilegeLevel = EPrivilegeLevel::None;

	UPROPERTY()
	FDateTime IssueDate;

	UPROPERTY()
	FString Fingerprint;
};

/** The base of the values that a request handler receives without their being parameters of the request. */
USTRUCT()
struct TESSELLARIS_API FKRImplicitRequestParameterBase
{
	GENERATED_BODY()
};

/** The status with which a request handler answers. An error may carry the response code 200. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRServerErrorResponse : public FKRImplicitRequestParameterBase
{
	GENERATED_BODY()

	FKRServerErrorResponse() = default;
	explicit FKRServerErrorResponse( int32 responseCode )
		: ResponseCode( responseCode )
	{}

	static FKRServerErrorResponse Ok( TOptional<EHttpServerResponseCodes> code = {} );
	static FKRServerErrorResponse Error( const FString& errorCode, const FString& errorMessage, TOptional<EHttpServerResponseCodes> code = {} );
	static FKRServerErrorResponse ClientOk( EHttpResponseCodes::Type code ) { return FKRServerErrorResponse( code ); }
	static FKRServerErrorResponse ClientError( const FString& errorCode, const FString& errorMessage, EHttpResponseCodes::Type code );

	bool IsError() const { return ResponseCode < 200 || ResponseCode > 299 || !ErrorCode.IsEmpty(); }
	/** Resets the response to a success. */
	void Consume() { *this = FKRServerErrorResponse(); }

	/** The HTTP status. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Server" )
	int32 ResponseCode = 200;

	/** A short code for programs, such as "missing_params"; empty without an error. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Server" )
	FString ErrorCode;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Server" )
	FString ErrorMessage;

	/** Further details; may be null. */
	TSharedPtr<FJsonObject> ErrorData;
};

/** Hands one part of a multipart request to a handler. */
USTRUCT()
struct TESSELLARIS_API FKRMultipartDataWrapper : public FKRImplicitRequestParameterBase
{
	GENERATED_BODY()

	FKRRequestBodyPart* operator->() const { return BodyPart.Get(); }
	operator FKRRequestBodyPart*() const { return BodyPart.Get(); }
	/** Returns the part. The wrapper must not be empty. */
	FKRRequestBodyPart& operator*() const
	{
		check( BodyPart.IsValid() );
		return *BodyPart;
	}

	TSharedPtr<FKRRequestBodyPart> BodyPart;
};

/** Carries the data of a response. The management server defines what it holds. */
USTRUCT()
struct TESSELLARIS_API FKRResponseDataWrapper : public FKRImplicitRequestParameterBase
{
	GENERATED_BODY()

	TSharedPtr<void> Content;
};

/** Carries a file that is sent as a response. The management server defines what it holds. */
USTRUCT()
struct TESSELLARIS_API FKRFileResponseWrapper : public FKRImplicitRequestParameterBase
{
	GENERATED_BODY()

	TSharedPtr<void> Content;
};
