/*
 * Turns key presses into changes of the build gun's state, and takes the gun out or puts it away
 * as needed. Most handlers share one pattern: they check the gun and the permission to use it, put
 * the gun away if it already shows what the key asks for, and otherwise request the state, the
 * recipe or the menu section. A gun that is not yet equipped is given its state before it is taken
 * out. The crosshair is derived from the same gun state.
 */
#include "Character/KRCharacterPlayer.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBlueprintHologram.h"
#include "InputActionValue.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "WheeledVehicles/KRVehicle.h"

/** Takes the build gun out, to enter a state as soon as it is equipped. Does nothing if it is equipped already. */
static void EquipBuildGunForState( AKRCharacterPlayer& character, EBuildGunState state )
{
	if( !character.IsBuildGunEquipped() )
	{
		// The state is set first. If the gun were equipped within the next call, a state set
		// afterwards would come too late.
		character.GetBuildGun()->SetPendingEntryState( state );
		character.SetOverrideEquipment( character.GetBuildGun() );
	}
}

static void OpenBuildGunMenu( AKRCharacterPlayer& character, EMenuStateSection section )
{
	AKRBuildGun* const Gun = character.GetBuildGun();
	// The section is chosen before the menu state is requested, so that the menu opens on it.
	Gun->SetMenuStateSection( section, true );
	Gun->GotoMenuState(); // While the gun is still on its way, this replaces the state that another key has asked for.
	if( !character.IsBuildGunEquipped() )
	{
		character.SetOverrideEquipment( Gun );
	}
}

/** Opens a section of the menu, or puts the gun away if it shows that section or is in the state that the section leads to. */
static void ToggleBuildGunMenu( AKRCharacterPlayer& character, EBuildGunState state, EMenuStateSection section )
{
	const AKRBuildGun* const Gun = character.GetBuildGun();
	// If the paint key is pressed while the gun is building, the state is not BGS_PAINT. Unless
	// the section is already MSS_CUSTOMIZE, the menu then moves there and the gun stays out. A
	// second press finds that section and puts the gun away.
	if( Gun->IsInState( state ) || Gun->GetMenuStateSection() == section )
	{
		character.UnequipBuildGun();
	}
	else
	{
		OpenBuildGunMenu( character, section );
	}
}

void AKRCharacterPlayer::ToggleBuildGun()
{
	if( IsValid( mBuildGun ) && CanEquipBuildGun() )
	{
		ToggleBuildGunMenu( *this, EBuildGunState::BGS_BUILD, EMenuStateSection::MSS_BUILD );
	}
}

void AKRCharacterPlayer::ToggleBuildGunPaint()
{
	if( IsValid( mBuildGun ) && CanEquipBuildGunForPaint() )
	{
		ToggleBuildGunMenu( *this, EBuildGunState::BGS_PAINT, EMenuStateSection::MSS_CUSTOMIZE );
	}
}

// Unlike ToggleBuildGun, this never puts the gun away, so a repeated call leaves the menu open. It
// does not ask CanEquipBuildGun either, so a caller that depends on that must ask first.
void AKRCharacterPlayer::EquipBuildGunAndGoToMenuState()
{
	if( IsValid( mBuildGun ) )
	{
		OpenBuildGunMenu( *this, EMenuStateSection::MSS_BUILD );
	}
}

void AKRCharacterPlayer::HotKeyDismantle()
{
	if( !IsValid( mBuildGun ) || !CanEquipBuildGunForDismantle() )
	{
		return;
	}
	if( mBuildGun->IsInState( EBuildGunState::BGS_DISMANTLE ) )
	{
		UnequipBuildGun();
		return;
	}
	// As in OpenBuildGunMenu, the state is requested before the gun is taken out.
	mBuildGun->GotoDismantleState();
	if( !IsBuildGunEquipped() )
	{
		SetOverrideEquipment( mBuildGun );
	}
}

void AKRCharacterPlayer::HotKeyRecipe( TSubclassOf<UKRRecipe> recipe )
{
	if( !IsValid( mBuildGun ) || !CanEquipBuildGun() )
	{
		return;
	}
	if( mBuildGun->CompareActiveRecipeTo( recipe ) )
	{
		UnequipBuildGun();
		return;
	}
	// Both calls are needed. This one matters only while the gun is put away, and the next one
	// hands over the recipe in either case.
	EquipBuildGunForState( *this, EBuildGunState::BGS_BUILD );
	mBuildGun->GotoBuildState( recipe );
}

void AKRCharacterPlayer::HotKeyPaint( TSubclassOf<UKRCustomizationRecipe> customizationRecipe )
{
	if( !IsValid( mBuildGun ) || !CanEquipBuildGun() )
	{
		return;
	}
	if( mBuildGun->CompareActiveCustomizationRecipeTo( customizationRecipe ) )
	{
		UnequipBuildGun();
		return;
	}
	EquipBuildGunForState( *this, EBuildGunState::BGS_PAINT );
	mBuildGun->GotoPaintState( customizationRecipe, true );
}

void AKRCharacterPlayer::HotKeyBlueprint( const FString& blueprintName )
{
	if( !IsValid( mBuildGun ) || !CanEquipBuildGun() )
	{
		return;
	}
	const TSubclassOf<UKRRecipe> Recipe = GetDefault<UKRBlueprintSettings>()->mBlueprintRecipeClass.LoadSynchronous();
	if( !Recipe )
	{
		UE_LOG( LogGame, Error, TEXT( "HotKeyBlueprint: No blueprint recipe class selected in KR Blueprint Settings" ) );
		return;
	}
	// The descriptor is looked up before the gun is touched, so an unknown name leaves the gun and
	// the active blueprint as they were.
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	UKRBlueprintDescriptor* const Descriptor = Blueprints ? Blueprints->FindBlueprintDescriptor( blueprintName ) : nullptr;
	if( !Descriptor )
	{
		return;
	}
	// All blueprints share the one recipe class from the settings, so comparing recipes, as
	// HotKeyRecipe does, could not tell two blueprints apart.
	if( mBuildGun->IsBlueprintDescriptorActive( Descriptor ) )
	{
		Blueprints->SetActiveBlueprintHologramDescriptor( nullptr );
		UnequipBuildGun();
		return;
	}
	EquipBuildGunForState( *this, EBuildGunState::BGS_BUILD );
	// The descriptor and the name are both in place before the build state is entered, because the
	// recipe alone does not say which blueprint is meant.
	Blueprints->SetActiveBlueprintHologramDescriptor( Descriptor );
	// The gun finds a blueprint only by its exact name, which may differ from the given one in case.
	mBuildGun->SetDesiredBlueprint( Descriptor->GetItemNameFromInstanceAsString() );
	mBuildGun->GotoBuildState( Recipe );
}

// Goes back one step: from the menu to no gun, and from building to the menu. In other states,
// such as dismantling, it does nothing.
void AKRCharacterPlayer::Input_CloseBuildGunMenu( const FInputActionValue& actionValue )
{
	if( !actionValue.IsNonZero() || !IsValid( mBuildGun ) )
	{
		return;
	}
	if( mBuildGun->IsInState( EBuildGunState::BGS_MENU ) )
	{
		UnequipBuildGun();
	}
	else if( mBuildGun->IsInState( EBuildGunState::BGS_BUILD ) )
	{
		const UKRBuildGunStateBuild* const BuildState = mBuildGun->GetBuildState();
		// Without a build state or a hologram this is false, and the menu opens on MSS_BUILD.
		const bool HoldsBlueprint = BuildState && Cast<AKRBlueprintHologram>( BuildState->GetHologram() );
		mBuildGun->SetMenuStateSection( HoldsBlueprint ? EMenuStateSection::MSS_BLUEPRINT : EMenuStateSection::MSS_BUILD, true );
		mBuildGun->GotoMenuState();
	}
}

static bool CanSampleForBuildGun( AActor* actor )
{
	if( AKRBuildable* const Buildable = Cast<AKRBuildable>( actor ) )
	{
		return Buildable->CanBeSampled();
	}
	if( AKRVehicle* const Vehicle = Cast<AKRVehicle>( actor ) )
	{
		return Vehicle->CanBeSampled();
	}
	// The subsystem stands for many buildables and has no single one to ask here, so a hit on it
	// passes.
	return Cast<AKRLightweightBuildableSubsystem>( actor ) != nullptr;
}

void AKRCharacterPlayer::Input_SampleBuilding( const FInputActionValue& actionValue )
{
	if( !actionValue.IsNonZero() || !GetKRPlayerController() || GetDisabledInputGate().mBuildGun || !IsValid( mBuildGun ) || IsBuildGunEquipped() )
	{
		return;
	}
	FHitResult Hit;
	mBuildGun->SetAllowRayBlueprintProxyHit( false );
	// The trace runs while the gun is still put away, so that aiming at nothing useful does not
	// take it out.
	mBuildGun->TraceForBuildingSample( this, Hit );
	if( CanSampleForBuildGun( FHologramHelpers::GetHitActor( Hit ) ) )
	{
		EquipBuildGunForState( *this, EBuildGunState::BGS_BUILD );
		mBuildGun->TryBuildSample();
	}
}

// An unset result means that the gun has no say, as when it is in the menu or painting, and the
// caller must choose the crosshair itself.
TOptional<ECrosshairState> AKRCharacterPlayer::GetBuildGunCrosshairState() const
{
	if( IsValid( mBuildGun ) && mBuildGun->IsInState( EBuildGunState::BGS_DISMANTLE ) )
	{
		return ECrosshairState::ECS_Dismantle;
	}
	if( IsValid( mBuildGun ) && mBuildGun->IsInState( EBuildGunState::BGS_BUILD ) )
	{
		return ECrosshairState::ECS_Build;
	}
	return {};
}
