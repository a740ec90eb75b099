#include "CommonSessionTypes.h"

#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "LocalUserInfo.h"
#include "UObject/UObjectGlobals.h"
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

void USessionCreationSequence::Run()
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject(this, &USessionCreationSequence::OnMapLoaded);
	GEngine->OnTravelFailure().AddUObject(this, &USessionCreationSequence::OnTravelFailed);
	if (!GetWorld()->ServerTravel(Settings.MakeTravelURL(), true))
	{
		End(false);
	}
}

void USessionCreationSequence::BeginDestroy()
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll(this); // The process may end before the map is loaded.
	Super::BeginDestroy();
}

void USessionCreationSequence::OnMapLoaded(UWorld* World)
{
	if (World->GetGameInstance() == GetOuter())
	{
		End(true);
	}
}

void USessionCreationSequence::OnTravelFailed(UWorld* World, ETravelFailure::Type FailureType, const FString& Error)
{
	End(false); // The engine has logged the reason.
}

void USessionCreationSequence::End(bool bSucceeded)
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll(this);
	GEngine->OnTravelFailure().RemoveAll(this);
	Finish(bSucceeded);
}
