#include "CommonSessionTypes.h"

#include "LocalUserInfo.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonSessionTypes)

FString FCommonSessionCreationSettings::MakeTravelURL() const
{
	FString Result = MapAssetPath.GetPackageName().ToString();
	for (const TPair<FString, FString>& Option : URLOptions)
	{
		Result += TEXT("?") + Option.Key;
		if (!Option.Value.IsEmpty())
		{
			Result += TEXT("=") + Option.Value;
		}
	}
	return Result;
}

void USessionMigrationSequence::Start()
{
	if (!bIsStarted)
	{
		bIsStarted = true;
		Run();
	}
}

void USessionMigrationSequence::Finish(bool bSucceeded)
{
	if (!bIsFinished)
	{
		bIsFinished = true;
		bHasSucceeded = bSucceeded;
		OnFinished.Broadcast(bSucceeded);
	}
}
