/*
 * Keeps the game rules of one world and applies changes to them. The rules are gathered into
 * mUserSettings, keyed by name, and the lookups, the debug output and ApplyChanges work from that
 * map. In the main menu the checks for unsaved and pending values answer false, and reverting or
 * applying does nothing; elsewhere the first three fall through to the shared interface code.
 */
#include "Settings/KRAdvancedGameSettings.h"

#include "Engine/World.h"
#include "KRConstants.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Settings/KROptionsLibrary.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include "UObject/UObjectGlobals.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAdvancedGameSettings )

void UKRAdvancedGameSettings::Initialize( FSubsystemCollectionBase& Collection )
{
	Super::Initialize( Collection );
	TryInitAdvancedGameSettings();
	FCoreUObjectDelegates::PreLoadMap.AddUObject( this, &UKRAdvancedGameSettings::OnPreLoadMap );
}

void UKRAdvancedGameSettings::Deinitialize()
{
	FCoreUObjectDelegates::PreLoadMap.RemoveAll( this );
	Super::Deinitialize();
}

// Another attempt in case the first gathering found nothing; a map that is already filled is left
// as it is.
void UKRAdvancedGameSettings::OnPreLoadMap( const FString& mapName ) { TryInitAdvancedGameSettings(); }

void UKRAdvancedGameSettings::TryInitAdvancedGameSettings()
{
	if( mUserSettings.IsEmpty() )
	{
		UKROptionsLibrary::GatherUserSettings( this, mUserSettings, nullptr, false );
	}
}

void UKRAdvancedGameSettings::GetAllUserSettings( TArray<UKRUserSettingApplyType*>& out_userSettings ) const
{
	out_userSettings.Reset( mUserSettings.Num() );
	for( const auto& Entry : mUserSettings )
	{
		out_userSettings.Add( Entry.Value );
	}
}

UKRUserSettingApplyType* UKRAdvancedGameSettings::FindUserSetting( const FString& key ) const { return mUserSettings.FindRef( key ); }

// Looks up the subsystem of the world passed in, which need not be this one, and gives null
// without a world.
IKROptionInterface* UKRAdvancedGameSettings::GetPrimaryOptionInterface( UWorld* world ) const
{
	return world ? world->GetSubsystem<UKRAdvancedGameSettings>() : nullptr;
}

bool UKRAdvancedGameSettings::IsInMainMenu() const
{
	// The game mode exists only on the server, so a client counts as not being in the main menu.
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	return GameMode && GameMode->IsMainMenuGameMode();
}

bool UKRAdvancedGameSettings::HasAnyUnsavedOptionValueChanges() const
{
	return !IsInMainMenu() && IKRAdvancedGameSettingsInterface::HasAnyUnsavedOptionValueChanges();
}

bool UKRAdvancedGameSettings::HasPendingApplyOptionValue( const FString& cvar ) const
{
	return !IsInMainMenu() && IKRAdvancedGameSettingsInterface::HasPendingApplyOptionValue( cvar );
}

void UKRAdvancedGameSettings::RevertUnsavedChanges()
{
	if( !IsInMainMenu() )
	{
		IKRAdvancedGameSettingsInterface::RevertUnsavedChanges();
	}
}

void UKRAdvancedGameSettings::ApplyChanges()
{
	if( IsInMainMenu() )
	{
		return;
	}
	bool HasChanged = false;
	TArray<UKRUserSettingApplyType*> Settings;
	GetAllUserSettings( Settings );
	for( UKRUserSettingApplyType* Setting : Settings )
	{
		// The |= calls OnApply on every setting. A short-circuiting || would stop applying after
		// the first one that reports a change.
		HasChanged |= Setting->OnApply( true );
	}
	// Creative mode is touched only if some OnApply returned true, and it is not switched on a
	// second time.
	AKRGameState* const GameState = HasChanged ? GetWorld()->GetGameState<AKRGameState>() : nullptr;
	if( GameState && !GameState->IsCreativeModeEnabled() )
	{
		GameState->SetCreativeModeEnabled();
	}
}

// A rule counts if it has a pending change or its applied value is not the default. StartingTier
// is the exception: with a displayed value of 1 it is passed over, with 2 it gives true.
bool UKRAdvancedGameSettings::HasChangesThatShouldEnableCreativeMode() const
{
	for( const auto& [ Key, Setting ] : mUserSettings )
	{
		if( !Setting->HasPendingChanges() && Setting->IsDefaultValueApplied() )
		{
			continue;
		}
		// A start in the first tier is the game as it is meant.
		if( !Setting->GetKey().Equals( KRGameRules::StartingTier, ESearchCase::CaseSensitive ) || Setting->GetDisplayValue().GetValue<int32>() > 1 )
		{
			return true;
		}
	}
	return false;
}

void UKRAdvancedGameSettings::GetDebugData( TArray<FString>& out_debugData ) const
{
	for( const auto& Entry : mUserSettings )
	{
		Entry.Value->GetDebugData( out_debugData );
	}
}
