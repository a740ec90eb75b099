/*
 * Implements the users of this machine, their accounts and friends, and the lookup from a local
 * player to a user. Lookups by player or platform user are reduced to an index, and only index 0
 * leads to a user: the first one in UOnlineIntegrationState. Delegates that ask for this user too
 * early are stored until AddUser calls NotifyFirstUserCreated. The outer chain matters, since a
 * user finds its state and game instance through it.
 */
#include "AddOnEntitlement.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameplayTagContainerViewModel.h"
#include "OnlineAsyncOperation.h"
#include "OnlineFriend.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineIntegrationSubsystem.h"
#include "OnlineUserInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AddOnEntitlement)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonUserSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayTagContainerViewModel)
#include UE_INLINE_GENERATED_CPP_BY_NAME(LocalUserInfo)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineAsyncOperation)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineFriend)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineIntegrationBackend)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineUserInfo)

UOnlineUserInfo::UOnlineUserInfo() { Tags = CreateDefaultSubobject<UGameplayTagContainerViewModel>(TEXT("Tags")); }

void UOnlineUserInfo::AddBackendLink(const UE::Online::FAccountId& AccountId, UOnlineIntegrationBackend* Backend)
{
	UOnlineUserBackendLink* Link = BackendLinks.Add_GetRef(NewObject<UOnlineUserBackendLink>(this));
	Link->SetAccountId(AccountId);
	Link->SetOnlineBackend(Backend);
}

ULocalUserInfo::ULocalUserInfo() { OnlineUserInfo = CreateDefaultSubobject<UOnlineUserInfo>(TEXT("OnlineUserInfo")); }

UCommonUserSubsystem* ULocalUserInfo::GetSubsystem() const { return GetTypedOuter<UGameInstance>()->GetSubsystem<UCommonUserSubsystem>(); }

UOnlineUserBackendLink* ULocalUserInfo::GetPlatformBackend() const
{
	const UOnlineIntegrationBackend* Platform = GetTypedOuter<UOnlineIntegrationState>()->GetPlatformBackend();
	for (UOnlineUserBackendLink* Link : OnlineUserInfo->GetUserBackendLinks())
	{
		// A link may have no backend, as AddBackendLink defaults to null. Without the check on
		// Platform, such a link would match when no platform service is set.
		if (Platform && Link->GetOnlineBackend() == Platform)
		{
			return Link;
		}
	}
	return nullptr;
}

// Updates the user's link to the service, or adds one, so that each backend passed here keeps a
// single link. Link and status are stored before the broadcast, so listeners that query the user
// see the new values.
void ULocalUserInfo::SetLoginStatus(UOnlineIntegrationBackend* Backend, const UE::Online::FAccountId& AccountId, UE::Online::ELoginStatus Status)
{
	const TArray<TObjectPtr<UOnlineUserBackendLink>>& Links = OnlineUserInfo->GetUserBackendLinks();
	const TObjectPtr<UOnlineUserBackendLink>* const Link = Links.FindByPredicate(
		[Backend](const UOnlineUserBackendLink* Each) { return Each->GetOnlineBackend() == Backend; });
	if (Link)
	{
		(*Link)->SetAccountId(AccountId);
	}
	else
	{
		OnlineUserInfo->AddBackendLink(AccountId, Backend);
	}
	// Replaces an earlier status for the same backend.
	LoginStatuses.Add(Backend, Status);
	OnLoginStateChange.Broadcast(this, { AccountId, PlatformUserId, Status }, Backend);
}

UOnlineFriend* ULocalUserInfo::AddFriend()
{
	UOnlineFriend* Friend = Friends.Add_GetRef(NewObject<UOnlineFriend>(this));
	// Listeners receive the friend before the caller can fill it in, so its session is still null
	// here.
	OnFriendAdded.Broadcast(Friend);
	return Friend;
}

void ULocalUserInfo::RemoveFriend(UOnlineFriend* Friend)
{
	// Remove returns the number of entries removed, so a friend who is not in the list causes no
	// broadcast.
	if (Friends.Remove(Friend) > 0)
	{
		OnFriendRemoved.Broadcast(Friend);
	}
}

ULocalUserInfo* UCommonUserSubsystem::GetUserInfoForLocalPlayer(const ULocalPlayer* LocalPlayer) const
{
	return LocalPlayer && LocalPlayer->IsPrimaryPlayer() ? GetUserInfoForLocalPlayerIndex(0) : nullptr;
}

ULocalUserInfo* UCommonUserSubsystem::GetUserInfoForLocalPlayerIndex(int32 Index) const
{
	const UOnlineIntegrationSubsystem* Online = GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>();
	return Online && Index == 0 ? Online->GetOnlineIntegrationState()->GetFirstUser() : nullptr;
}

ULocalUserInfo* UCommonUserSubsystem::GetUserInfoForPlatformUser(FPlatformUserId PlatformUser) const
{
	// An id that maps to any index other than 0 yields null.
	return GetUserInfoForLocalPlayerIndex(FPlatformMisc::GetUserIndexForPlatformUser(PlatformUser));
}

// Runs the delegate at once if the user exists, otherwise stores it if the id is 0. For other ids
// the delegate is dropped without a call, because only the first user is ever announced.
void UCommonUserSubsystem::WhenLocalUserInfoIsCreated_Native(FPlatformUserId PlatformUser, FOnLocalUserInfoCreatedNative Delegate)
{
	if (ULocalUserInfo* const User = GetUserInfoForPlatformUser(PlatformUser))
	{
		Delegate.ExecuteIfBound(User);
	}
	else if (PlatformUser.GetInternalId() == 0)
	{
		NativeWaitingForFirstUser.Add(MoveTemp(Delegate));
	}
}

void UCommonUserSubsystem::CallOrRegister_OnLocalUserInfoCreated(int32 Index, FOnLocalUserInfoCreated Delegate)
{
	if (ULocalUserInfo* User = GetUserInfoForLocalPlayerIndex(Index))
	{
		Delegate.ExecuteIfBound(User);
	}
	else if (Index == 0)
	{
		WaitingForFirstUser.Add(Delegate);
	}
}

void UCommonUserSubsystem::NotifyFirstUserCreated(ULocalUserInfo* User)
{
	// Moving the list into a temporary empties the member before any delegate runs. Each stored
	// delegate thus runs once, and one that registers another cannot change the array during the
	// loop. Native delegates run before the dynamic ones.
	for (const FOnLocalUserInfoCreatedNative& Delegate : TArray<FOnLocalUserInfoCreatedNative>(MoveTemp(NativeWaitingForFirstUser)))
	{
		Delegate.ExecuteIfBound(User);
	}
	for (const FOnLocalUserInfoCreated& Delegate : TArray<FOnLocalUserInfoCreated>(MoveTemp(WaitingForFirstUser)))
	{
		Delegate.ExecuteIfBound(User);
	}
}

UOnlineAsyncOperation* UCommonUserSubsystem::CreateAuthenticationSequence(int32 PlatformUser, FName SequenceName)
{
	// Being the outer does not keep the sequence alive. Until EnqueueAuthenticationSequence stores
	// it, the caller must hold a reference if garbage collection can run.
	UOnlineAsyncOperation* Sequence = NewObject<UOnlineAsyncOperation>(this);
	Sequence->PlatformUser = PlatformUser;
	Sequence->SequenceName = SequenceName;
	return Sequence;
}
