/*
 * Drives session migrations from start to finish. Start marks the sequence as pending and calls
 * Run, which sets up the session and leads to Finish, where the mark is removed and listeners are
 * told. A creation that travels stays pending until a map load or a travel failure ends it. Each
 * sequence needs a game instance among its outers, since the subsystems are found through it.
 */
#include "CommonSessionTypes.h"

#include "CommonSessionSubsystem.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "OnlineIntegrationSubsystem.h"
#include "SessionDefinition.h"
#include "UObject/UObjectGlobals.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonSessionTypes)

static UOnlineIntegrationState& GetOnlineStateOf(const USessionMigrationSequence& Sequence)
{
	return *Sequence.GetTypedOuter<UGameInstance>()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState();
}

FString FCommonSessionCreationSettings::MakeTravelURL() const
{
	// The name of a session comes from outside, and must not add URL options.
	const auto WithoutMarks = [](const FString& Text) { return Text.Replace(TEXT("?"), TEXT("")).Replace(TEXT("#"), TEXT("")); };
	FString Result = MapAssetPath.GetPackageName().ToString();
	// The option Name with the value "a?b#c" gives "?Name=abc"; with an empty value it gives
	// "?Name".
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
		GetOnlineStateOf(*this).SetPendingSessionMigration(this);
		// Run may finish before it returns, so listeners have to be bound before Start.
		Run();
	}
}

void USessionMigrationSequence::Finish(bool bSucceeded)
{
	if (!bIsFinished)
	{
		// Set before the broadcast, so that a listener of OnFinished can already create the next
		// sequence. Further calls are ignored, and the first result stands.
		bIsFinished = true;
		bHasSucceeded = bSucceeded;
		GetOnlineStateOf(*this).SetPendingSessionMigration(nullptr);
		OnFinished.Broadcast(bSucceeded);
	}
}

void USessionMigrationSequence::CompleteSessionSetup(USessionInformation* Session)
{
	GetTypedOuter<UGameInstance>()->GetSubsystem<UCommonSessionSubsystem>()->SetGameSession(Session);
	OnSessionSetupComplete.Broadcast(Session);
}

void USessionCreationSequence::SetUpSession()
{
	USessionDefinition* Definition = Settings.SessionDefinition ? Settings.SessionDefinition.Get() : GetOnlineStateOf(*this).GetDefaultSessionDefinition();
	// This outer marks the session as the game's own, which lets SetGameSession close it when it
	// is replaced.
	USessionInformation* Session = NewObject<USessionInformation>(GetTypedOuter<UGameInstance>());
	Session->OpenSession(Definition, Settings.ProfileName);
	Session->UpdateCustomSettings(nullptr, Settings.InitialCustomSessionSettings);
	CompleteSessionSetup(Session);
}

void USessionCreationSequence::Run()
{
	if (!bTravelsToMap)
	{
		SetUpSession();
		Finish(true);
		return;
	}
	// Both outcomes are bound before the travel is requested, so that neither can be missed.
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject(this, &USessionCreationSequence::OnMapLoaded);
	GEngine->OnTravelFailure().AddUObject(this, &USessionCreationSequence::OnTravelFailed);
	if (!GetWorld()->ServerTravel(Settings.MakeTravelURL(), true))
	{
		End(false);
		return;
	}
	// The travel begins in the next frame. A travel that is refused leaves the running session as it is.
	SetUpSession();
}

void USessionCreationSequence::BeginDestroy()
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll(this); // The process may end before the map is loaded.
	Super::BeginDestroy();
}

void USessionCreationSequence::OnMapLoaded(UWorld* World)
{
	// The delegate reports the maps of every game instance in the process, and only a map of this
	// one completes the sequence.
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
	// Unbinding comes first, so a travel begun by a listener of OnFinished cannot call back into
	// this sequence.
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll(this);
	GEngine->OnTravelFailure().RemoveAll(this);
	Finish(bSucceeded);
}
