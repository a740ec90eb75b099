#include "CommonSessionTypes.h"

#include "LocalUserInfo.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonSessionTypes)

FString FCommonSessionCreationSettings::MakeTravelURL() const
{
	// A session's name comes from outside: it must not bring options of its own.
	const auto WithoutMarks = [](const FString& Text) { return Text.Replace(TEXT("?"), TEXT("")).Replace(TEXT("#"), TEXT("")); };
	FString Result = MapAssetPath.GetPackageName().ToString();
	for (const TPair<FString, FString>& Option : URLOptions)
	{
		Result += TEXT("?") + WithoutMarks(Option.Key);
		if (!Option.Value.IsEmpty())
		{
			Result += TEXT("=") + WithoutMarks(Option.Value);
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
