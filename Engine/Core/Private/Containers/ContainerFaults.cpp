#include "Containers/ContainerAllocationPolicies.h"
#include "Delegates/Delegate.h"
#include "Misc/AssertionMacros.h"
#include "Misc/Optional.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"

#include <cstdio>

// These functions end the process when a caller would reach memory outside of a container. They are not inline, so that each check costs only one comparison.

namespace
{
	[[noreturn]] void Fail(const char* What, long long First, long long Second)
	{
		char Text[160];
		std::snprintf(Text, sizeof(Text), What, First, Second);
		FDebug::CheckFailed(Text, __FILE__, __LINE__);
	}
}

namespace UE::Core::Private
{
	void OnInvalidIndex(int64 Index, int64 Num) { Fail("index %lld is outside of a container with %lld elements", Index, Num); }
	void OnInvalidNum(int64 Num) { Fail("a container cannot hold %lld elements", Num, 0); }
	void OnMissingKey() { Fail("the key is not in the map", 0, 0); }
	void OnUnboundFunction() { Fail("an empty function or an unbound delegate was called", 0, 0); }
	void OnUnsetOptional() { Fail("the value of an unset optional was asked for", 0, 0); }
}

void SharedPointerInternals::OnNullReference() { Fail("a shared pointer that is used as a reference is null", 0, 0); }
