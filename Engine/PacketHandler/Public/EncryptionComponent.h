#pragma once

#include "CoreMinimal.h"

/** The encryption key of one connection. It must never be logged. */
struct FEncryptionData
{
	TArray<uint8> Key;
	TArray<uint8> Fingerprint; // the fingerprint of the other side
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

/** The game's answer when a connection asks for its encryption key. */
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

/** What happens to a connection whose encryption failed. */
enum class EEncryptionFailureAction : uint8
{
	Default,
	RejectConnection,
	AllowConnection,
};
