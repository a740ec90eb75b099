/*
 * Wraps an int32 user number in its own type, where -1, the default, and every other negative
 * number stand for no user. The number is stored without a check.
 */
#pragma once

#include "HAL/Platform.h"

/** Identifies a user of this machine. */
struct FPlatformUserId
{
	constexpr FPlatformUserId() = default;

	static constexpr FPlatformUserId CreateFromInternalId(int32 InInternalId)
	{
		FPlatformUserId Result;
		Result.InternalId = InInternalId;
		return Result;
	}
	constexpr int32 GetInternalId() const { return InternalId; }
	constexpr bool IsValid() const { return InternalId >= 0; }

	constexpr bool operator==(const FPlatformUserId& Other) const { return InternalId == Other.InternalId; }

private:
	int32 InternalId = -1;
};
