#include "UObject/CoreNet.h"

#include "Serialization/Archive.h"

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
