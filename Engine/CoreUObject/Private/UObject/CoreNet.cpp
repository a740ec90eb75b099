#include "UObject/CoreNet.h"

#include "Serialization/Archive.h"

static thread_local FString LastFailedReason;

void RPC_ResetLastFailedReason()
{
	LastFailedReason.Reset();
}

void RPC_ValidateFailed(const TCHAR* Reason)
{
	LastFailedReason = Reason;
}

const TCHAR* RPC_GetLastFailedReason()
{
	return LastFailedReason.IsEmpty() ? nullptr : *LastFailedReason;
}

bool UPackageMap::SerializeName(FArchive& Ar, FName& InName)
{
	FString Text = Ar.IsLoading() ? FString() : InName.ToString();
	Ar << Text;
	if (Ar.IsLoading())
	{
		InName = FName(*Text);
	}
	return !Ar.IsError();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(CoreNet)
