#include "OnlineIntegrationSubsystem.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(OnlineIntegrationSubsystem)

ULocalUserInfo* UOnlineIntegrationState::AddUser() { return Users.Add_GetRef(NewObject<ULocalUserInfo>(this)); }

void UOnlineIntegrationSubsystem::Initialize(FSubsystemCollectionBase& Collection) { State = NewObject<UOnlineIntegrationState>(this); }
