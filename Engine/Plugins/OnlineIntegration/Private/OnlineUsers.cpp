#include "AddOnEntitlement.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/PlayerState.h"
#include "OnlineIntegrationSubsystem.h"
#include "OnlineUserInfo.h"
#include "SessionInformation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AddOnEntitlement)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CommonUserSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineUserInfo)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SessionInformation)

void UOnlineUserInfo::AddBackendLink(const UE::Online::FAccountId& AccountId)
{
	BackendLinks.Add_GetRef(NewObject<UOnlineUserBackendLink>(this))->SetAccountId(AccountId);
}

void USessionInformation::AddSessionMember(APlayerState* PlayerState) { Members.AddUnique(PlayerState->GetUniqueId().GetV2()); }

void USessionInformation::RemoveSessionMember(APlayerState* PlayerState) { Members.Remove(PlayerState->GetUniqueId().GetV2()); }

ULocalUserInfo* UCommonUserSubsystem::GetUserInfo(const ULocalPlayer* LocalPlayer) const
{
	const UOnlineIntegrationSubsystem* Online = GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>();
	return Online && LocalPlayer && LocalPlayer->IsPrimaryPlayer() ? Online->GetOnlineIntegrationState()->GetFirstUser() : nullptr;
}
