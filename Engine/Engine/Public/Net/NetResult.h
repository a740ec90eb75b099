#pragma once

#include "Containers/UnrealString.h"

namespace UE::Net
{
	/** Why a connection ended. */
	enum class ENetCloseResult : uint32
	{
		Unknown,
		Disconnect, // one side has left
		HostClosedConnection,
		ConnectionTimeout,
		PreLoginFailure,
		JoinFailure,
		EncryptionFailure,
		OutdatedClient,
		CorruptData, // The received data could not be parsed.
		ReliableBufferOverflow, // Too much reliable data is unacknowledged.
		ValidationFailure, // The arguments of a remote call failed validation.
		Kicked,
		Reconnect, // The client is to connect again, because the server opens another map or no longer knows the connection.
	};

	ENGINE_API const TCHAR* LexToString(ENetCloseResult Result);

	/** The reason why a connection ended, with an explanation for the log and for the player. */
	class FNetResult
	{
	public:
		FNetResult(ENetCloseResult InResult = ENetCloseResult::Unknown, const FString& InErrorContext = FString())
			: Result(InResult)
			, ErrorContext(InErrorContext)
		{}

		ENetCloseResult GetResult() const { return Result; }
		const FString& GetErrorContext() const { return ErrorContext; }
		FString ToString() const { return ErrorContext.IsEmpty() ? FString(LexToString(Result)) : ErrorContext; }

	private:
		ENetCloseResult Result;
		FString ErrorContext;
	};

	using FNetCloseResult = FNetResult;
}

using ENetCloseResult = UE::Net::ENetCloseResult;
