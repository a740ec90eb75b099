#pragma once

#include "Containers/UnrealString.h"

namespace UE::Net
{
	/** Why a connection ended. */
	enum class ENetCloseResult : uint32
	{
		Unknown,
		Disconnect, // one side left
		HostClosedConnection,
		ConnectionTimeout,
		PreLoginFailure,
		JoinFailure,
		EncryptionFailure,
		OutdatedClient,
		CorruptData, // what came in does not read
		ReliableBufferOverflow, // the other side takes in nothing
		ValidationFailure, // a call's arguments were refused
		Kicked,
	};

	ENGINE_API const TCHAR* LexToString(ENetCloseResult Result);

	/** A reason with an explanation for the log and for the player. */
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
