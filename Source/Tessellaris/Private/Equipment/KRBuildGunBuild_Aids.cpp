/*
 * Handles the aids for placing a hologram: locking, nudging, snapping, turning with the player's
 * view and remembering build modes. A change is applied to the hologram at hand and sent to the
 * server, which applies it to its own. The snap settings also stay in the state, so that
 * SpawnHologram can give them to the next hologram. Locking brings in a mapping context of its
 * own, and the nudge input is cleared whenever that context goes. The user's options arrive
 * through a subscription that the gun sets up once, when its player equips it.
 */
#include "Equipment/KRBuildGunBuild.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Character/KRCharacterPlayer.h"
#include "EngineDefines.h"
#include "GameFramework/PlayerInput.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "KRFiniteNumbers.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Settings/KRGameUserSettings.h"
#include "TimerManager.h"
#include "UObject/UObjectHash.h"

namespace
{
	/** The seconds between two nudges while the key is held. */
	constexpr float NudgeRepeatInterval = 0.2f;

	const TCHAR* const AutomaticClearanceOption = TEXT( "KR.UsingAutoCleranceOn" );
	const TCHAR* const BuildOnReleaseOption = TEXT( "KR.UsingOnReleaseBuilding" );

	// A Completed event carries a zero value, so one handler can serve both the press and the
	// release of a key.
	bool IsPlacementAidKeyDown( const FInputActionValue& actionValue ) { return actionValue.GetMagnitudeSq() >= UE_SMALL_NUMBER; }
}

// --- Input ---

void UKRBuildGunStateBuild::BindInputActions( UKREnhancedInputComponent* inputComponent )
{
	Super::BindInputActions( inputComponent );
	if( !inputComponent )
	{
		return;
	}

	// A key that was held when a widget took the bindings away has not reported its release.
	mIsHotbarSampleHeld = false;
	// Also tells the server if snapping was on, so that its hologram does not go on snapping.
	ChangeGuidelineSnapMode( false );

	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
	inputComponent->BindActionByTag( Tags.Equipment_BuildGun_BuildState_HologramLock, ETriggerEvent::Triggered, this, &ThisClass::Input_HologramLock );
	inputComponent->BindActionByTag(
		Tags.Equipment_BuildGun_BuildState_HologramNudgeAxis, ETriggerEvent::Triggered, this, &ThisClass::Input_HologramNudgeAxis );
	// These two keys act while they are held, so their release has to be bound as well. The lock
	// is a toggle and needs the press only.
	for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
	{
		inputComponent->BindActionByTag( Tags.Equipment_BuildGun_BuildState_SnapToGuidelines, Event, this, &ThisClass::Input_SnapToGuideLines );
		inputComponent->BindActionByTag( Tags.Equipment_BuildGun_BuildState_HotbarSample, Event, this, &ThisClass::Input_HotbarSample );
	}
}

void UKRBuildGunStateBuild::Input_HologramLock( const FInputActionValue& actionValue )
{
	if( IsPlacementAidKeyDown( actionValue ) )
	{
		ToggleHologramPositionLock();
	}
}

void UKRBuildGunStateBuild::Input_HologramNudgeAxis( const FInputActionValue& actionValue )
{
	mNudgeInput = FVector( actionValue.Get<FVector2D>(), 0.0 );
	if( !mNudgeInput.IsNearlyZero() )
	{
		NudgeTimerTick();
	}
}

void UKRBuildGunStateBuild::Input_SnapToGuideLines( const FInputActionValue& actionValue ) { ChangeGuidelineSnapMode( IsPlacementAidKeyDown( actionValue ) ); }

void UKRBuildGunStateBuild::Input_HotbarSample( const FInputActionValue& actionValue ) { mIsHotbarSampleHeld = IsPlacementAidKeyDown( actionValue ); }

bool UKRBuildGunStateBuild::OnShortcutPressed( int32 shortcutIndex )
{
	// Returning false leaves the press to its usual meaning, while true means that it has been
	// used up here.
	if( !mIsHotbarSampleHeld )
	{
		return false;
	}

	AKRPlayerController* const Controller = GetPlayerController();
	if( Controller && GetHologram() )
	{
		// All blueprints share one recipe, so the shortcut has to store the name of the blueprint
		// instead.
		if( const AKRBlueprintHologram* const BlueprintHologram = Cast<AKRBlueprintHologram>( mHologram ) )
		{
			const UKRBlueprintDescriptor* const Blueprint = BlueprintHologram->GetBlueprintDescriptor();
			Controller->SetBlueprintShortcutOnIndex( Blueprint ? Blueprint->GetItemNameFromInstanceAsString() : FString(), shortcutIndex );
		}
		else
		{
			Controller->SetRecipeShortcutOnIndex( mHologram->GetRecipe(), shortcutIndex );
		}
	}
	UE_LOG( LogInput, VeryVerbose, TEXT( "UKRBuildGunStateBuild::OnShortcutPressed(%i) - Handled shortcut press due to Hotbar Sample Mode." ), shortcutIndex );
	// Also returned without a hologram, so a shortcut does not switch the recipe while the sample
	// key is held.
	return true;
}

// --- Locking ---

void UKRBuildGunStateBuild::ToggleHologramPositionLock()
{
	// What is sent is the toggle and not the resulting state, so both machines agree only if their
	// holograms were locked alike before.
	if( !HasAuthority() )
	{
		Server_ToggleHologramPositionLock();
	}
	if( GetHologram() )
	{
		mHologram->ToggleHologramPositionLock();
	}
}

void UKRBuildGunStateBuild::Server_ToggleHologramPositionLock_Implementation() { ToggleHologramPositionLock(); }

void UKRBuildGunStateBuild::OnHologramLockStateChanged( AKRHologram* hologram, bool locked )
{
	SetHologramMappingContextBound( locked );
	OnHologramLockStateChangedDelegate.Broadcast( hologram, locked );
}

void UKRBuildGunStateBuild::SetHologramMappingContextBound( bool bind )
{
	AKRCharacterPlayer* const Character = GetPlayerCharacter();
	// Only the player's own machine has input to map. The nudge input below is cleared in any
	// case.
	if( Character && mMappingContextHologram && IsLocallyControlled() )
	{
		// Where two contexts map the same key, the higher priority wins. With a character's
		// priority of 1 this one gets 4, and so comes before the character's own.
		Character->SetMappingContextBound( mMappingContextHologram, bind, Character->GetMappingContextPriority() + 3 );
	}
	if( !bind )
	{
		// The nudge keys leave with the context, and never report their release.
		mNudgeInput = FVector::ZeroVector;
	}
}

// --- Nudging ---

void UKRBuildGunStateBuild::NudgeTimerTick()
{
	FTimerManager& Timers = GetBuildGun()->GetWorldTimerManager();
	// A call from the input replaces the tick that is waiting, so there are never two chains of
	// nudges. The timer does not loop: each tick sets the next one, 0.2 seconds later, and the
	// chain ends at the first tick that finds no input.
	Timers.ClearTimer( mNudgeTimer );
	if( !mNudgeInput.IsNearlyZero() )
	{
		NudgeOnce();
		Timers.SetTimer( mNudgeTimer, this, &UKRBuildGunStateBuild::NudgeTimerTick, NudgeRepeatInterval );
	}
}

void UKRBuildGunStateBuild::NudgeOnce()
{
	AKRHologram* const Target = GetHologram() ? mHologram->GetNudgeHologramTarget() : nullptr;
	// A hologram that can be neither nudged nor is locked keeps this value, so nudging it does
	// nothing and reports no failure.
	ENudgeFailReason Result = ENudgeFailReason::NFR_Success;
	if( !IsValid( Target ) )
	{
		Result = ENudgeFailReason::NFR_InvalidHologram;
	}
	else if( Target->CanNudgeHologram() )
	{
		// The target may be another hologram than mHologram, which chooses it in
		// GetNudgeHologramTarget.
		Result = Target->NudgeHologram( mNudgeInput, GetBuildGun()->GetHitResult() );
	}
	else if( Target->IsHologramLocked() )
	{
		Result = ENudgeFailReason::NFR_Disallowed;
	}

	if( Result != ENudgeFailReason::NFR_Success )
	{
		OnHologramNudgeFailedDelegate.Broadcast( Target, Result );
	}
}

void UKRBuildGunStateBuild::OnHologramNudgeOffsetChanged( AKRHologram* hologram, const FVector& offset )
{
	OnHologramNudgeOffsetChangedDelegate.Broadcast( hologram, offset );
	// Listeners hear of any hologram's offset, but the server is sent only that of the main one,
	// as that is where it applies the value.
	if( !HasAuthority() && hologram == mHologram )
	{
		Server_UpdateNudgeOffset( offset );
	}
}

void UKRBuildGunStateBuild::Server_UpdateNudgeOffset_Implementation( const FVector& newNudgeOffset )
{
	// An offset with a number that is not finite is dropped whole, and the hologram keeps the one
	// it had. A finite one is limited on each axis by itself to the range from -HALF_WORLD_MAX to
	// HALF_WORLD_MAX.
	if( GetHologram() && AreNumbersFinite( newNudgeOffset ) )
	{
		mHologram->SetNudgeOffset( newNudgeOffset.BoundToCube( HALF_WORLD_MAX ) );
	}
}

// --- Snapping ---

void UKRBuildGunStateBuild::ChangeGuidelineSnapMode( bool enabled )
{
	// The Triggered event can repeat in every frame while the key is held. Without this check each
	// repeat would send another RPC.
	if( enabled == mSnapToGuideLines )
	{
		return;
	}

	mSnapToGuideLines = enabled;
	if( GetHologram() )
	{
		mHologram->SetSnapToGuideLines( enabled );
	}
	if( !HasAuthority() )
	{
		Server_ChangeGuideLinesSnapMode( enabled );
	}
}

void UKRBuildGunStateBuild::Server_ChangeGuideLinesSnapMode_Implementation( bool enabled ) { ChangeGuidelineSnapMode( enabled ); }

void UKRBuildGunStateBuild::SetUseAutomaticClearanceSnapping( bool useAutomaticSnapping )
{
	// Stored even without a hologram, as the next one to spawn reads it from here. An unchanged
	// value is sent to the server again, which is what BeginState relies on to bring it up to
	// date.
	mUseAutomaticClearanceSnapping = useAutomaticSnapping;
	if( GetHologram() )
	{
		mHologram->SetUseAutomaticClearanceSnapping( useAutomaticSnapping );
	}
	if( !HasAuthority() )
	{
		Server_SetUseAutomaticClearanceSnapping( useAutomaticSnapping );
	}
}

void UKRBuildGunStateBuild::Server_SetUseAutomaticClearanceSnapping_Implementation( bool useAutomaticSnapping )
{
	SetUseAutomaticClearanceSnapping( useAutomaticSnapping );
}

// --- User settings ---

void UKRBuildGunStateBuild::HookUpUserSettings()
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		FOptionUpdated Listener;
		Listener.BindDynamic( this, &UKRBuildGunStateBuild::OnUserSettingsUpdated );
		Settings->SubscribeToDynamicOptionUpdate( AutomaticClearanceOption, Listener );
		Settings->SubscribeToDynamicOptionUpdate( BuildOnReleaseOption, Listener );
		// The subscription reports only later changes, so the present values are fetched once by
		// hand. The handler reads both options whichever has changed, and does not look at its
		// argument.
		OnUserSettingsUpdated( FString() );
	}
}

void UKRBuildGunStateBuild::OnUserSettingsUpdated( FString updatedOption )
{
	// The subscription outlives a destroyed gun until the next garbage collection.
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	if( Settings && IsValid( GetBuildGun() ) )
	{
		mIsUsingPressAndReleaseAsBuildSteps = Settings->GetBoolOptionValue( BuildOnReleaseOption );
		SetUseAutomaticClearanceSnapping( Settings->GetBoolOptionValue( AutomaticClearanceOption ) );
	}
}

void UKRBuildGunStateBuild::ApplyPlayerRelativeRotation( AKRHologram& hologram, int32 requiredMode )
{
	// Built once and kept, because this method can run in every frame.
	static const FString ModeOption( TEXT( "KR.HologramRotationMode" ) );
	static const FString OffsetOption( TEXT( "KR.HologramRotationMode.PlayerOffset" ) );
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// A setting of 1 passes the call at spawn but not the one in each frame, a setting of 2 passes
	// both, and 0 passes neither.
	if( !Settings || Settings->GetIntOptionValue( ModeOption ) < requiredMode )
	{
		return;
	}

	FVector EyeLocation;
	// Without a character the yaw stays 0, and only the user's offset counts.
	FRotator EyeRotation = FRotator::ZeroRotator;
	if( const AKRCharacterPlayer* const Character = GetPlayerCharacter() )
	{
		Character->GetActorEyesViewPoint( EyeLocation, EyeRotation );
	}

	const double Yaw = EyeRotation.Yaw + Settings->GetIntOptionValue( OffsetOption );
	// Rounds to the nearest rotation step: a yaw of 100 with no offset and a step of 45 gives 90.
	// A step of 0 leaves the angle unsnapped, rounded to a whole degree.
	const int32 Rotation = FMath::RoundToInt32( FMath::GridSnap<double>( Yaw, hologram.GetRotationStep() ) );
	// Adds only the difference to what the view has contributed so far, which leaves the player's
	// own scrolling untouched. If 45 was applied before and 90 is due now, 45 is added.
	hologram.AddScrollRotation( Rotation - mAppliedPlayerRelativeRotation );
	mAppliedPlayerRelativeRotation = Rotation;
}

// --- Build modes ---

void UKRBuildGunStateBuild::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	if( GetHologram() )
	{
		mHologram->GetSupportedBuildModes( out_buildModes );
	}
}

void UKRBuildGunStateBuild::OnBuildGunModeChanged_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> newMode )
{
	if( !GetHologram() )
	{
		return;
	}

	// TSubclassOf gives null for a class of another type, so a mode that is not a hologram build
	// mode reaches the hologram as null and is not remembered.
	const TSubclassOf<UKRHologramBuildModeDescriptor> BuildMode = newMode.Get();
	mHologram->OnBuildModeChanged( BuildMode.Get() );
	if( !BuildMode )
	{
		return;
	}
	if( mHologram->GetBuildModeCategory() != EHologramBuildModeCategory::HBMC_ActorClass )
	{
		mLastBuildModeByCategory.Add( mHologram->GetBuildModeCategory(), BuildMode );
	}
	else
	{
		// The key is the nearest C++ parent, so Blueprint classes with the same native parent
		// share one remembered mode.
		mLastBuildModeByNativeClass.Add( GetParentNativeClass( mHologram->GetActorClass() ), BuildMode );
	}
}

TSubclassOf<UKRHologramBuildModeDescriptor> UKRBuildGunStateBuild::GetLastBuildModeForCategory(
	EHologramBuildModeCategory category, TSubclassOf<AActor> actorClass ) const
{
	// FindRef gives null if nothing has been remembered under the key.
	return category != EHologramBuildModeCategory::HBMC_ActorClass ? mLastBuildModeByCategory.FindRef( category )
																   : mLastBuildModeByNativeClass.FindRef( GetParentNativeClass( actorClass ) );
}

TSubclassOf<UKRBuildGunModeDescriptor> UKRBuildGunStateBuild::GetInitialBuildGunMode_Implementation() const
{
	if( !GetHologram() )
	{
		return nullptr;
	}

	TArray<TSubclassOf<UKRBuildGunModeDescriptor>> Supported;
	mHologram->GetSupportedBuildModes( Supported );
	UClass* const Remembered = GetLastBuildModeForCategory( mHologram->GetBuildModeCategory(), mHologram->GetBuildClass() );
	// The mode may have been remembered from another building of the same category, so it counts
	// only if this hologram supports it too.
	return Remembered && Supported.Contains( Remembered ) ? Remembered : mHologram->GetDefaultBuildGunMode().Get();
}
