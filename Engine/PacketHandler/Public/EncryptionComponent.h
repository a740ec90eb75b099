#pragma once

#include "CoreMinimal.h"

/** The key of one connection. Nobody logs it. */
struct FEncryptionData
{
	TArray<uint8> Key;
	TArray<uint8> Fingerprint; // of the other side
	FString Identifier;
};

enum class EEncryptionResponse : uint8
{
	Failure,
	Success,
	InvalidToken,
	NoKey,
	SessionIdMismatch,
	InvalidParams,
};

/** What the game answers when a connection asks for its key. */
struct FEncryptionKeyResponse
{
	EEncryptionResponse Response = EEncryptionResponse::Failure;
	FString ErrorMsg;
	FEncryptionData EncryptionData;

	FEncryptionKeyResponse() = default;
	FEncryptionKeyResponse(EEncryptionResponse InResponse, const FString& InErrorMsg)
		: Response(InResponse)
		, ErrorMsg(InErrorMsg)
	{}
};

/** What becomes of a connection whose encryption failed. */
enum class EEncryptionFailureAction : uint8
{
	Default,
	RejectConnection,
	AllowConnection,
};
