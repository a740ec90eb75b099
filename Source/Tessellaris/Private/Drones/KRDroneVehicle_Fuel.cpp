/*
 * Keeps a drone's energy for each fuel type and pays for its flights from it. SetupFuelData
 * matches the stored levels with the configured types, on which the lookups by name rely.
 * PrepareTripFromDockedStation draws fuel from the station, checks that enough whole legs can be
 * paid, charges one and then fills up again. The type that pays becomes the active one, and a
 * change of its name raises the change event. RefundLeg can give the energy back for as long as
 * mPaidLegEnergy holds it.
 */
#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"

// --- Fuel types ---

void AKRDroneVehicle::SetupFuelData()
{
	// The entries come from a save, which may be damaged or know other fuels.
	const auto IsUseless = [ this ]( const FKRDroneFuelRuntimeData& data )
	{ return !GetFuelTypeFromName( data.FuelTypeName ) || !FMath::IsFinite( data.EnergyLevel ) || data.EnergyLevel < 0.f; };
	// Removal comes before the loop, so a known type whose level was unusable gets a fresh entry
	// there. Entries that stay keep their energy.
	mFuelData.RemoveAll( IsUseless );
	for( const FKRDroneFuelType& Type : mFuelTypes )
	{
		if( Type.GetFuelName().IsNone() )
		{
			UE_LOG( LogDrones, Error, TEXT( "%s - Found fuel type without valid name. Make sure all fuel types have an item descriptor assigned." ),
				TEXT( "SetupFuelData" ) );
		}
		else if( !FindFuelData( Type.GetFuelName() ) )
		{
			mFuelData.AddDefaulted_GetRef().FuelTypeName = Type.GetFuelName();
		}
	}
}

const FKRDroneFuelType* AKRDroneVehicle::GetFuelTypeFromName( FName fuelTypeName ) const
{
	return fuelTypeName.IsNone()
		? nullptr
		: mFuelTypes.FindByPredicate( [ fuelTypeName ]( const FKRDroneFuelType& type ) { return type.GetFuelName() == fuelTypeName; } );
}

const FKRDroneFuelType& AKRDroneVehicle::FindActiveFuelType() const
{
	const FKRDroneFuelType* const Active = GetFuelTypeFromName( mActiveFuelName );
	return Active ? *Active : mDefaultFuelType;
}

// The result points into mFuelData, so it must not be kept across a change of that array.
const FKRDroneFuelRuntimeData* AKRDroneVehicle::GetFuelDataFromName( FName fuelTypeName ) const
{
	return mFuelData.FindByPredicate( [ fuelTypeName ]( const FKRDroneFuelRuntimeData& data ) { return data.FuelTypeName == fuelTypeName; } );
}

FKRDroneFuelRuntimeData* AKRDroneVehicle::FindFuelData( FName fuelTypeName )
{
	return const_cast<FKRDroneFuelRuntimeData*>( GetFuelDataFromName( fuelTypeName ) );
}

// The match is by exact class. Null is refused first, as it would otherwise match a fuel type
// without an item.
bool AKRDroneVehicle::IsValidFuelItem( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	return itemClass && mFuelTypes.ContainsByPredicate( [ itemClass ]( const FKRDroneFuelType& type ) { return type.Item == itemClass; } );
}

// --- Trips ---

bool AKRDroneVehicle::PrepareTripFromDockedStation( AKRBuildableDroneStation* destination )
{
	// Cleared before any return, so a refused or free trip leaves nothing for RefundLeg.
	mPaidLegEnergy = 0.f;
	if( !IsValid( mDockedStation ) || !IsValid( destination ) || destination == mDockedStation )
	{
		return false;
	}
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	if( mFuelTypes.IsEmpty() || ( GameState && GameState->GetCheatNoFuel() ) )
	{
		return true;
	}

	mCurrentTripPowerCost = mDockedStation->GetInfo()->CalculateStationTripPowerCost( destination->GetInfo() );
	RefuelFromDockedStation( mCurrentTripPowerCost );

	// A leg is paid from one fuel type, so only whole legs count. At home the drone also needs the energy for its way back.
	const float Leg = mCurrentTripPowerCost * 0.5f;
	// With a trip cost of 100, a leg is 50. Levels of 90 and 60 give 1 + 1 legs, enough to leave
	// home. Levels of 90 and 40 give only one, although they add up to 130.
	const float NumLegsNeeded = mDockedStation == mHomeStation ? 2.f : 1.f;
	float NumLegs = 0.f;
	for( const FKRDroneFuelRuntimeData& Data : mFuelData )
	{
		NumLegs += Leg > 0.f ? FMath::FloorToFloat( Data.EnergyLevel / Leg ) : 0.f;
	}
	if( NumLegs >= NumLegsNeeded && SelectAndConsumeFastestFuel( Leg ) )
	{
		// Replaces what the leg has just used, as far as the station's stock allows, so that the
		// way back can be paid too.
		RefuelFromDockedStation( mCurrentTripPowerCost );
		return true;
	}
	SwitchToFuelType( mDefaultFuelType );
	return false;
}

// The energy goes to the active type, so this must run before another type becomes active.
// Clearing the amount makes a second call add nothing.
void AKRDroneVehicle::RefundLeg()
{
	if( FKRDroneFuelRuntimeData* const Data = FindFuelData( mActiveFuelName ) )
	{
		Data->EnergyLevel += mPaidLegEnergy;
	}
	mPaidLegEnergy = 0.f;
}

void AKRDroneVehicle::RefuelFromDockedStation( float requiredEnergy )
{
	if( !IsValid( mDockedStation ) )
	{
		return;
	}
	UKRInventoryComponent& Fuel = *mDockedStation->GetFuelInventory();
	// Fills each configured type up to the required energy, not just the active one. Items without
	// energy are skipped before the division below.
	for( int32 Slot = Fuel.GetFirstIndexWithItem(); Slot != INDEX_NONE; Slot = Fuel.GetFirstIndexWithItem( Slot + 1 ) )
	{
		const FInventoryStack Stack = Fuel.GetStackFromIndex( Slot );
		const float EnergyPerItem = UKRItemDescriptor::GetEnergyValue( Stack.Item.ItemClass );
		FKRDroneFuelRuntimeData* const Data = IsValidFuelItem( Stack.Item.ItemClass ) ? FindFuelData( Stack.Item.ItemClass->GetFName() ) : nullptr;
		if( EnergyPerItem <= 0.f || !Data || Data->EnergyLevel >= requiredEnergy )
		{
			continue;
		}
		// Rounds up to whole items: from 30 to 100 with 40 per item takes ceil(1.75) = 2 items and
		// ends at 110. If the stack holds only one, the level reaches 70 and a later slot can
		// supply the rest.
		const int32 NumItems = FMath::Min( Stack.NumItems, FMath::CeilToInt( ( requiredEnergy - Data->EnergyLevel ) / EnergyPerItem ) );
		Fuel.RemoveFromIndex( Slot, NumItems );
		Data->EnergyLevel += NumItems * EnergyPerItem;
	}
}

bool AKRDroneVehicle::SelectAndConsumeFastestFuel( float amount )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogDrones, Error, TEXT( "AKRDroneVehicle::SelectAndConsumeFastestFuel - Should only be called on server. " ) );
		return false;
	}
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	if( GameState && GameState->GetCheatNoFuel() )
	{
		// At no cost, each type that has an entry qualifies, and a refund gives back nothing.
		amount = 0.f;
	}

	const FKRDroneFuelType* Fastest = nullptr;
	for( const FKRDroneFuelType& Type : mFuelTypes )
	{
		const FKRDroneFuelRuntimeData* const Data = GetFuelDataFromName( Type.GetFuelName() );
		// The comparison is strict, so of two equally fast types the earlier one in mFuelTypes
		// wins. A faster type that cannot pay the whole amount is passed over.
		if( Data && Data->EnergyLevel >= amount && ( !Fastest || Type.TravelSpeed > Fastest->TravelSpeed ) )
		{
			Fastest = &Type;
		}
	}
	if( !Fastest )
	{
		SwitchToFuelType( mDefaultFuelType );
		return false;
	}
	FindFuelData( Fastest->GetFuelName() )->EnergyLevel -= amount;
	mPaidLegEnergy = amount;
	SwitchToFuelType( *Fastest );
	return true;
}

void AKRDroneVehicle::SwitchToFuelType( const FKRDroneFuelType& fuelType )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogDrones, Error, TEXT( "AKRDroneVehicle::SwitchToFuelType - Should only be called on server. " ) );
		return;
	}
	if( fuelType.GetFuelName() != mActiveFuelName )
	{
		mActiveFuelName = fuelType.GetFuelName();
		// Assigning a property in C++ does not call its notify, so the server calls it by hand.
		OnRep_ActiveFuel();
	}
}

void AKRDroneVehicle::OnRep_ActiveFuel()
{
	// The lambda captures nothing and reads the name through self, so it reports the type that is
	// active when it runs.
	KRGameThread::RunOrPost( this,
		[]( AKRDroneVehicle& self )
		{
			if( const FKRDroneFuelType* const Type = self.GetFuelTypeFromName( self.mActiveFuelName ) )
			{
				self.OnActiveFuelTypeChanged( *Type );
			}
		} );
}

void AKRDroneVehicle::OnActiveFuelTypeChanged_Implementation( const FKRDroneFuelType& newFuelType ) { DroneFuelTypeChangedDelegate.Broadcast( newFuelType ); }
