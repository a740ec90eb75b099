#pragma once

#include "CoreTypes.h"

/** Identifies one binding, so that it can be removed later. */
class FDelegateHandle
{
public:
	enum EGenerateNewHandleType
	{
		GenerateNewHandle
	};

	FDelegateHandle() = default;
	explicit FDelegateHandle(EGenerateNewHandleType)
		: ID(GenerateNewID())
	{}

	bool IsValid() const { return ID != 0; }
	void Reset() { ID = 0; }
	bool operator==(const FDelegateHandle& Other) const = default;
	friend uint32 GetTypeHash(const FDelegateHandle& Key) { return uint32(Key.ID) ^ uint32(Key.ID >> 32); }

private:
	static CORE_API uint64 GenerateNewID();
	uint64 ID = 0;
};
