/*
 * Creates the state object of a game instance, which holds its users, session definitions and
 * platform traits. Adding the first user also wakes the callers that wait for one in
 * UCommonUserSubsystem.
 */
#include "OnlineIntegrationSubsystem.h"

#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "GameplayTagContainerViewModel.h"
#include "OnlineIntegrationBackend.h"
#include "SessionDefinition.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineIntegrationSubsystem)

UOnlineIntegrationState::UOnlineIntegrationState() { PlatformTraits = CreateDefaultSubobject<UGameplayTagContainerViewModel>(TEXT("PlatformTraits")); }

ULocalUserInfo* UOnlineIntegrationState::AddUser()
{
	ULocalUserInfo* User = Users.Add_GetRef(NewObject<ULocalUserInfo>(this));
	// The id equals the user's index, so the first user gets 0, the only id that callers can wait
	// for.
	User->SetPlatformUserId(FPlatformUserId::CreateFromInternalId(Users.Num() - 1));
	// Runs last because the delegates may look the user up, which needs the list entry and the id.
	if (Users.Num() == 1)
	{
		User->GetSubsystem()->NotifyFirstUserCreated(User);
	}
	return User;
}

USessionDefinition* UOnlineIntegrationState::GetSessionDefinitionByName(FName Name) const
{
	for (const TSoftObjectPtr<USessionDefinition>& Definition : SessionDefinitions)
	{
		// Comparing asset names loads nothing; only the matching definition is loaded, and that
		// blocks.
		if (Definition.GetAssetName() == Name.ToString())
		{
			return Definition.LoadSynchronous();
		}
	}
	return nullptr;
}

USessionDefinition* UOnlineIntegrationState::GetDefaultSessionDefinition() const
{
	return SessionDefinitions.IsEmpty() ? nullptr : SessionDefinitions[0].LoadSynchronous();
}

void UOnlineIntegrationSubsystem::Initialize(FSubsystemCollectionBase& Collection) { State = NewObject<UOnlineIntegrationState>(this); }

UCommonUserSubsystem* UOnlineIntegrationSubsystem::GetUserManager() const { return GetGameInstance()->GetSubsystem<UCommonUserSubsystem>(); }
