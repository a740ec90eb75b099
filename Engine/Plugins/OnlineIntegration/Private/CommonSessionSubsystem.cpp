/*
 * Moves a player between sessions and remembers the one the game is in. A caller creates a
 * creation or joining sequence and starts it; the sequence reports its session back through
 * SetGameSession, which closes the former one where appropriate and updates the first user. One
 * sequence may be unfinished at a time, so the creating functions return null while another is
 * pending.
 */
#include "CommonSessionSubsystem.h"

#include "Algo/AllOf.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Misc/Guid.h"
#include "OnlineIntegrationSubsystem.h"
#include "SessionInformation.h"
#include "UObject/UObjectIterator.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonSessionSubsystem)

TMulticastDelegate<void(ULocalUserInfo*, TMap<FString, FString>&)> FSessionDelegates::OnJustAboutToTravel;

void USessionJoiningSequence::Run()
{
	USessionInformation* Session = Params.OnlineSession.Get();
	// A session takes precedence over RawAddress, which is used only when there is none. An empty
	// address or a session closed to new members makes the join fail.
	const FString Address = Session ? Session->GetConnectString() : Params.RawAddress;
	const bool bCanJoin = Params.Player.IsValid() && !Address.IsEmpty() && (!Session || Session->GetAllowNewMembers());
	if (bCanJoin)
	{
		// The session is recorded before the travel options are gathered, so their listeners find
		// it in place. For a raw address it is null, which clears the former game session.
		CompleteSessionSetup(Session);
		const UCommonUserSubsystem* Users = GetTypedOuter<UGameInstance>()->GetSubsystem<UCommonUserSubsystem>();
		ULocalUserInfo* User = Users->GetUserInfoForLocalPlayer(Params.Player->GetLocalPlayer());
		Params.Player->ClientTravel(UCommonSessionSubsystem::AddTravelOptions(User, Address), TRAVEL_Absolute);
	}
	// Success means that the travel was requested, not that the player has arrived.
	Finish(bCanJoin);
}

void UCommonSessionSubsystem::Deinitialize()
{
	SetGameSession(nullptr);
	Super::Deinitialize();
}

FString UCommonSessionSubsystem::AddTravelOptions(ULocalUserInfo* User, const FString& Address)
{
	TMap<FString, FString> Options;
	FSessionDelegates::OnJustAboutToTravel.Broadcast(User, Options);

	FString Added;
	for (const TPair<FString, FString>& Option : Options)
	{
		Added += FString::Printf(TEXT("?%s=%s"), *Option.Key, *Option.Value); // The last option of a name counts.
	}
	// The options are inserted before the portal, because they would be read as a part of its name otherwise.
	int32 PortalStart = INDEX_NONE;
	// With the option A=1, "Map#Door" becomes "Map?A=1#Door", and "Map" becomes "Map?A=1".
	return Address.FindLastChar(TEXT('#'), PortalStart) ? Address.Left(PortalStart) + Added + Address.Mid(PortalStart) : Address + Added;
}

template<class SequenceType> SequenceType* UCommonSessionSubsystem::CreateSequence()
{
	// Creation alone occupies the slot: a sequence that was never started still counts as
	// unfinished.
	if (Sequence && !Sequence->IsFinished())
	{
		return nullptr;
	}
	// The game instance must be the outer, because sequences reach their subsystems through it.
	SequenceType* Created = NewObject<SequenceType>(GetGameInstance());
	Sequence = Created;
	return Created;
}

USessionMigrationSequence* UCommonSessionSubsystem::CreateSessionCreationSequence(const FCommonSessionCreationSettings& Settings)
{
	USessionCreationSequence* Created = CreateSequence<USessionCreationSequence>();
	if (Created)
	{
		Created->Settings = Settings;
	}
	return Created;
}

USessionMigrationSequence* UCommonSessionSubsystem::CreateSessionJoiningSequence(const FSessionJoinParams& Params)
{
	USessionJoiningSequence* Created = CreateSequence<USessionJoiningSequence>();
	if (Created)
	{
		Created->Params = Params;
	}
	return Created;
}

UE::Online::FOnlineSessionId UCommonSessionSubsystem::MakeOnlineSessionId(const FString& Text) const
{
	uint8 Bytes[sizeof(FGuid)];
	// An FGuid has 16 bytes, so exactly 32 hexadecimal digits are accepted. The length check also
	// keeps HexToBytes within the fixed buffer.
	if (Text.Len() != 2 * int32(sizeof(Bytes)) || !Algo::AllOf(Text, &CheckTCharIsHex))
	{
		return {};
	}
	HexToBytes(Text, Bytes);
	return UE::Online::FOnlineSessionId(UE::Online::EOnlineServices::Null, TArray<uint8>(Bytes, sizeof(Bytes)));
}

TFuture<USessionInformation*> UCommonSessionSubsystem::ResolveOnlineSession(ULocalUserInfo* User, const UE::Online::FOnlineSessionId& SessionId) const
{
	USessionInformation* Found = nullptr;
	for (USessionInformation* Session : TObjectRange<USessionInformation>())
	{
		// An invalid identifier matches nothing, not even a session whose own identifier is
		// invalid.
		if (SessionId.IsValid() && Session->GetSessionId() == SessionId)
		{
			Found = Session;
		}
	}
	// The search is already over, so the future is ready on return. It holds null if no loaded
	// session matched.
	return MakeFulfilledPromiseFuture(Found);
}

void UCommonSessionSubsystem::JoinStartupSession(ULocalUserInfo* User, FName SessionName)
{
	if (!User || !StartupSession)
	{
		return;
	}
	if (USessionMigrationSequence* Joining = CreateSessionJoiningSequence(
			{ GetGameInstance()->GetFirstLocalPlayerController(), StartupSession.Get(), FString() }))
	{
		// Cleared only once a sequence exists, so a call made while another migration is pending
		// keeps the startup session for a later try. Clearing before Start prevents a second join
		// of the same session.
		StartupSession = nullptr;
		Joining->Start();
	}
}

void UCommonSessionSubsystem::SetGameSession(USessionInformation* Session)
{
	// Only a session owned by this game instance, such as one made by a creation sequence, is
	// closed. Others are merely let go, and setting the same session again closes nothing.
	if (GameSession && GameSession != Session && GameSession->GetOuter() == GetGameInstance())
	{
		GameSession->CloseSession();
	}
	GameSession = Session;
	const UOnlineIntegrationSubsystem* Online = GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>();
	// Without the online subsystem or a first user, only the pointer above changes.
	if (ULocalUserInfo* User = Online ? Online->GetOnlineIntegrationState()->GetFirstUser() : nullptr)
	{
		User->SetSessionId(Session ? Session->GetSessionIdString() : FString());
		User->SetGameSession(Session);
	}
}

USessionDefinition* UCommonSessionStatics::GetSessionDefinitionForWorld(const UWorld* World)
{
	const UGameInstance* GameInstance = World ? World->GetGameInstance() : nullptr;
	const UCommonSessionSubsystem* Sessions = GameInstance ? GameInstance->GetSubsystem<UCommonSessionSubsystem>() : nullptr;
	return Sessions && Sessions->GetGameSession() ? Sessions->GetGameSession()->GetSessionDefinition() : nullptr;
}
