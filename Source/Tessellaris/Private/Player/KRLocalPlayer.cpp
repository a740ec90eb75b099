#include "Player/KRLocalPlayer.h"

#include "Debug/KRCheatManager.h"
#include "Input/KRInputLibrary.h"
#include "Input/KRInputMappingContext.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "UserSettings/EnhancedInputUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRLocalPlayer)

bool UKRLocalPlayer::Exec( UWorld* inWorld, const TCHAR* cmd, FOutputDevice& ar )
{
	if( Super::Exec( inWorld, cmd, ar ) )
	{
		return true;
	}
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( PlayerController );
	UKRCheatManager* const Cheats = Controller && !Controller->HasAuthority() ? Controller->GetReplicatedCheatManager() : nullptr;
	return Cheats && Cheats->ProcessConsoleExec( cmd, ar, Controller );
}

// TODO(Player): follow the login status, and keep the account with KRMigrateLastLoginKey and KRStoreLastUsedAccountId.
void UKRLocalPlayer::RefreshRecentRegisteredSocialAccountID() { UE_LOG( LogGame, Verbose, TEXT( "No account is noted: this build belongs to no store" ) ); }

void UKRLocalPlayer::PopulateEnhancedInputUserSettingsWithContexts( UEnhancedInputUserSettings* settings )
{
	if( mAllRebindableMappingContexts.IsEmpty() )
	{
		TArray<UKRInputMappingContext*> Contexts;
		UKRInputLibrary::GetPlayerRebindableMappingContexts( Contexts );
		mAllRebindableMappingContexts.Append( Contexts );
	}
	for( const UKRInputMappingContext* const Context : mAllRebindableMappingContexts )
	{
		if( IsValid( Context ) )
		{
			settings->RegisterInputMappingContext( Context );
		}
	}
}

void UKRLocalPlayer::PopulateChildMappingContexts( UKRInputMappingContext* parent, TArray<UKRInputMappingContext*>& out_children )
{
	if( !mHasFoundChildMappingContexts )
	{
		UKRInputLibrary::FindAllChildMappingContexts( mChildMappingContexts );
		mHasFoundChildMappingContexts = true;
	}

	TArray<TSoftObjectPtr<UKRInputMappingContext>> References;
	mChildMappingContexts.MultiFind( TSoftObjectPtr<UKRInputMappingContext>( parent ), References );
	for( const TSoftObjectPtr<UKRInputMappingContext>& Reference : References )
	{
		if( UKRInputMappingContext* const Child = Reference.LoadSynchronous() )
		{
			out_children.Add( Child );
		}
	}
}
