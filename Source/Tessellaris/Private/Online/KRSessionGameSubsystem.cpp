/*
 * Keeps an information model of the session that the first local user is about to travel to. Two
 * field notifications drive it: a new pending migration in the online state leads to
 * AboutToTravel, which makes the model, and a change of the user's GameSession leads to
 * GameSessionChanged, which drops a model that no longer fits.
 */
#include "Online/KRSessionGameSubsystem.h"

#include "CommonUserSubsystem.h"
#include "OnlineIntegrationSubsystem.h"
#include "Subsystems/SubsystemCollection.h"
#include "UI/KRSessionInformationModel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSessionGameSubsystem )

void UKRSessionGameSubsystem::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	// InitializeDependency brings both subsystems up before they are used here, whatever order the
	// collection would have taken.
	const UOnlineIntegrationSubsystem* const Online = collection.InitializeDependency<UOnlineIntegrationSubsystem>();
	UCommonUserSubsystem* const Users = collection.InitializeDependency<UCommonUserSubsystem>();

	FOnLocalUserInfoCreated OnUserCreated;
	OnUserCreated.BindDynamic( this, &UKRSessionGameSubsystem::FirstLocalUserInfoCreated );
	// The user may exist already or come later, and this handles both.
	Users->CallOrRegister_OnLocalUserInfoCreated( 0, OnUserCreated );

	Online->GetOnlineIntegrationState()->AddFieldValueChangedDelegate( UE::FieldNotification::FFieldId( TEXT( "PendingSessionMigration" ) ),
		UMVVMViewModelBase::FFieldValueChangedDelegate::CreateUObject( this, &UKRSessionGameSubsystem::OnPendingSessionMigrationChanged ) );
}

void UKRSessionGameSubsystem::FirstLocalUserInfoCreated( ULocalUserInfo* user )
{
	mFirstLocalUser = user;
	user->AddFieldValueChangedDelegate( UE::FieldNotification::FFieldId( TEXT( "GameSession" ) ),
		UMVVMViewModelBase::FFieldValueChangedDelegate::CreateUObject( this, &UKRSessionGameSubsystem::GameSessionChanged ) );
}

void UKRSessionGameSubsystem::OnPendingSessionMigrationChanged( UObject* onlineState, UE::FieldNotification::FFieldId field )
{
	USessionMigrationSequence* const Sequence = CastChecked<UOnlineIntegrationState>( onlineState )->GetPendingSessionMigration();
	// The field also changes when a migration is cleared, and then there is nothing to bind to.
	if( IsValid( Sequence ) )
	{
		Sequence->OnSessionSetupComplete.AddUObject( this, &UKRSessionGameSubsystem::AboutToTravel );
	}
}

void UKRSessionGameSubsystem::AboutToTravel( USessionInformation* sessionInformation )
{
	mSessionInfoModel = NewObject<UKRSessionInformationModel>( this );
	mSessionInfoModel->SetOnlineSessionInfo( sessionInformation );
}

void UKRSessionGameSubsystem::GameSessionChanged( UObject* user, UE::FieldNotification::FFieldId field )
{
	// A notification about the very session the model shows leaves it in place. mFirstLocalUser is
	// set before this handler is bound, so it can be used here.
	if( mSessionInfoModel && mSessionInfoModel->GetOnlineSessionInfo() != mFirstLocalUser->GetGameSession() )
	{
		mSessionInfoModel = nullptr;
	}
}
