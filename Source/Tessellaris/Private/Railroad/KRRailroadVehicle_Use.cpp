/*
 * Decides what a player can do with a railroad vehicle by looking at it, using it or dismantling
 * it. The derailed flag splits nearly all of it: a vehicle on its track leaves the use functions
 * to the base class, while a wreck offers only to be put back on the rails. Dismantling is refused
 * while the vehicle moves, is docked or is derailed, and the disqualifier classes carry the texts
 * that explain why.
 */
#include "Railroad/KRRailroadVehicle.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Internationalization/StringTableRegistry.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRRailroadRemoteCallObject.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "WheeledVehicles/KRUseState_Vehicle.h"

UKRDDRailwayVehicleIsMoving::UKRDDRailwayVehicleIsMoving()
{
	mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/DismantleMode/RailwayVehicleIsMoving" );
}

UKRDDRailwayVehicleIsDocked::UKRDDRailwayVehicleIsDocked()
{
	mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/DismantleMode/RailwayVehicleIsDocked" );
}

UKRDDRailwayVehicleDerailed::UKRDDRailwayVehicleDerailed()
{
	mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/DismantleMode/RailwayVehicleDerailed" );
}

void AKRRailroadVehicle::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	if( mIsDerailed )
	{
		// The base class is left out here, so none of its normal use states can appear on a wreck.
		UKRBlueprintFunctionLibrary::UpdateUseState( out_useState, UKRUseState_VehicleDerailed::StaticClass() );
	}
	else
	{
		Super::UpdateUseState_Implementation( byCharacter, atLocation, componentHit, out_useState );
	}
}

void AKRRailroadVehicle::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( !mIsDerailed )
	{
		Super::OnUse_Implementation( byCharacter, state );
		return;
	}
	const AKRPlayerController* const Player = byCharacter ? byCharacter->GetController<AKRPlayerController>() : nullptr;
	// A client can call the server only through an object it owns, so the request goes through the
	// player's remote call object. The check for a local controller keeps other machines from
	// sending it as well.
	UKRRailroadRemoteCallObject* const RemoteCalls = Player && Player->IsLocalController() ? Player->GetRemoteCallObjectOfClass<UKRRailroadRemoteCallObject>()
																						   : nullptr;
	if( RemoteCalls && mTrain )
	{
		// The whole train is rerailed, not just the vehicle that was used.
		RemoteCalls->Server_RerailTrain( mTrain );
	}
}

void AKRRailroadVehicle::OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( !mIsDerailed )
	{
		Super::OnUseStop_Implementation( byCharacter, state );
	}
}

FText AKRRailroadVehicle::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return mIsDerailed ? FText::Format( LOCTABLE( "Transportation_UI", "Trains/LookAtDescription/Rerail/Pattern" ), KRUseKey::GetName( byCharacter ) )
					   : Super::GetLookAtDecription_Implementation( byCharacter, state );
}

// These conditions have to match the reasons given in GetDismantleDisqualifiers, or the player is
// refused without an explanation.
bool AKRRailroadVehicle::CanDismantle_Implementation() const { return Super::CanDismantle_Implementation() && !IsMoving() && !IsDocked() && !mIsDerailed; }

void AKRRailroadVehicle::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	if( AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Railroad->RemoveRailroadVehicle( this );
	}
}

void AKRRailroadVehicle::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	Super::GetDismantleDisqualifiers_Implementation( out_dismantleDisqualifiers, allSelectedActors );
	// Derailed takes precedence over docked, so a wreck at a station reports only the derailment.
	// Moving is tested on its own, and a wreck that still slides can therefore give two reasons.
	if( mIsDerailed )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDRailwayVehicleDerailed::StaticClass() );
	}
	else if( IsDocked() )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDRailwayVehicleIsDocked::StaticClass() );
	}
	if( IsMoving() )
	{
		out_dismantleDisqualifiers.AddUnique( UKRDDRailwayVehicleIsMoving::StaticClass() );
	}
}
