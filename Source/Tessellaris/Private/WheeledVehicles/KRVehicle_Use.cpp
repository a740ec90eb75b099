/*
 * Tells a player who looks at a vehicle what using it would do, and lets him in. UpdateUseState
 * picks the state and the outline colour, GetLookAtDecription turns the state into text, and OnUse
 * leaves the decision to enter to the server. Outlines are drawn only for the local player and are
 * taken away by StopIsLookedAt.
 */
#include "WheeledVehicles/KRVehicle.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/BoxComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Internationalization/StringTableRegistry.h"
#include "KRBlueprintFunctionLibrary.h"
#include "WheeledVehicles/KRUseState_Vehicle.h"

void AKRVehicle::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// The hit component must be tested for null first, since a vehicle without a work bench box
	// would otherwise match a missing hit.
	const bool IsAtWorkBench = componentHit && componentHit == mOptionalWorkBenchBox.Get();
	UClass* State = UKRUseState_Valid::StaticClass();
	// The order is a priority: the bench stays usable on a vehicle that is under water or
	// occupied, and water outranks a driver.
	if( IsAtWorkBench )
	{
		State = UKRUseState_WorkBench::StaticClass();
	}
	else if( mIsSubmergedInWater )
	{
		State = UKRUseState_VehicleInWater::StaticClass();
	}
	else if( HasActiveDriver() )
	{
		State = UKRUseState_VehicleOccupied::StaticClass();
	}
	UKRBlueprintFunctionLibrary::UpdateUseState( out_useState, State );

	if( !byCharacter || !byCharacter->IsLocallyControlled() )
	{
		return;
	}
	if( IsAtWorkBench && mOptionalWorkBenchComponent )
	{
		// The outline of the whole vehicle may remain from the last look, and would hide that only
		// the bench is meant.
		ToggleEntireVehicleOutline( false, EOutlineColor::OC_NONE );
		UKRBlueprintFunctionLibrary::ShowOutline( mOptionalWorkBenchComponent, EOutlineColor::OC_USABLE );
		return;
	}
	// The bench needs its own test, as its state is not the valid one. A submerged vehicle thus
	// turns red, but shows the usable colour while the player aims at the bench box.
	ToggleEntireVehicleOutline( true, IsAtWorkBench || State == UKRUseState_Valid::StaticClass() ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED );
}

void AKRVehicle::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// The local player is marked as trying to enter before the server has answered. On a wheeled
	// vehicle, Multicast_OnVehicleEntered clears the mark.
	if( byCharacter && byCharacter->IsLocallyControlled() )
	{
		byCharacter->mIsCurrentlyTryingToEnterVehicle = true;
	}
	if( HasAuthority() && CanDriverEnter( byCharacter ) )
	{
		DriverEnter( byCharacter );
	}
}

void AKRVehicle::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	ToggleEntireVehicleOutline( false, EOutlineColor::OC_NONE );
}

FText AKRVehicle::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	if( state.State == UKRUseState_VehicleInWater::StaticClass() )
	{
		return FText::Format( LOCTABLE( "Transportation_UI", "Vehicles/Warnings/Enter/InWater" ), mDisplayName );
	}
	if( state.State == UKRUseState_Valid::StaticClass() )
	{
		return FText::Format( LOCTABLE( "Transportation_UI", "Vehicles/LookAtDescription/Drive/Pattern" ), KRUseKey::GetName( byCharacter ), mDisplayName );
	}
	if( state.State == UKRUseState_VehicleHasDriver::StaticClass() )
	{
		return FText::Format( LOCTABLE( "Transportation_UI", "Vehicles/LookAtDescription/Enter/Pattern" ), KRUseKey::GetName( byCharacter ), mDisplayName );
	}
	// An occupied vehicle has no branch of its own and gets this text.
	return FText::Format( LOCTABLE( "Transportation_UI", "Vehicles/Warnings/Enter/Full" ), mDisplayName );
}

void AKRVehicle::ToggleEntireVehicleOutline( bool show, EOutlineColor color )
{
	// Covers the registered primitives of the actor, whereas ShowOutline and HideOutline touch
	// only the main mesh. The colour is ignored when hiding.
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		if( Primitive->IsRegistered() )
		{
			show ? UKRBlueprintFunctionLibrary::ShowOutline( Primitive, color ) : UKRBlueprintFunctionLibrary::HideOutline( Primitive );
		}
	}
}

void AKRVehicle::ShowOutline( EOutlineColor color ) const { UKRBlueprintFunctionLibrary::ShowOutline( mMesh, color ); }

void AKRVehicle::HideOutline() const { UKRBlueprintFunctionLibrary::HideOutline( mMesh ); }
