#pragma once

#include "CoreTypes.h"

/** The current thread, and memory of its own. */
struct CORE_API FPlatformTLS
{
	static constexpr uint32 InvalidTlsSlot = ~0u;

	static uint32 GetCurrentThreadId();
	static uint32 AllocTlsSlot();
	static void FreeTlsSlot(uint32 Slot);
	static void SetTlsValue(uint32 Slot, void* Value);
	static void* GetTlsValue(uint32 Slot);
	static bool IsValidTlsSlot(uint32 Slot) { return Slot != InvalidTlsSlot; }
};
