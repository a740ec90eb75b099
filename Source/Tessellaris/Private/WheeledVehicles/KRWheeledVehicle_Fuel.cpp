/*
 * Keeps the vehicle's fuel account. Energy sits in two places, in the items of the fuel inventory
 * and in mCurrentFuelAmount, the rest of the item being burned. BurnFuel asks TakeFuelToBurn how
 * much is due, draws it from that rest and loads item after item through LoadNextFuelItem until
 * the need is met or nothing is left. On a path with automated consumption the amount follows the
 * path's own rate instead of the throttle, measured from the last StartAutomatedFuelConsumption.
 */
#include "WheeledVehicles/KRWheeledVehicle.h"

#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

bool AKRWheeledVehicle::FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	// The class can be any UObject, so it must prove to be an item descriptor before IsValidFuel
	// takes it.
	return object && object->IsChildOf<UKRItemDescriptor>() && IsValidFuel( object.Get() );
}

bool AKRWheeledVehicle::IsValidFuel( TSubclassOf<UKRItemDescriptor> fuelClass ) const
{
	const float Energy = UKRItemDescriptor::GetEnergyValue( fuelClass );
	if( Energy <= 0.f )
	{
		UE_LOG( LogFactory, Warning, TEXT( "'%s' cannot run on fuel class '%s' as it has an enegry value of %.2f" ), *GetName(), *GetNameSafe( fuelClass ),
			Energy );
	}
	return Energy > 0.f;
}

void AKRWheeledVehicle::OnFuelAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory )
{
	mWasFuelAdded = true;
	if( mInfo )
	{
		mInfo->mCurrentFuelClass = itemClass;
	}
}

int32 AKRWheeledVehicle::FindFuelSlot() const
{
	for( int32 Index = 0; Index < mFuelInventory->GetSizeLinear(); ++Index )
	{
		if( mFuelInventory->IsSomethingOnIndex( Index ) )
		{
			return Index;
		}
	}
	return INDEX_NONE;
}

bool AKRWheeledVehicle::HasFuel() const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// The rest of the item being burned counts too, so an empty inventory can still mean fuel.
	return !mNeedsFuelToDrive || ( GameState && GameState->GetCheatNoFuel() ) || mCurrentFuelAmount > 0.f || FindFuelSlot() != INDEX_NONE;
}

bool AKRWheeledVehicle::ShouldConsumeFuel() const
{
	const UKRSplinePathMovementComponent* const Simulation = IsFollowingPath() ? mInfo->GetSimulationMovement() : nullptr;
	return mIsServerVehicle && ( Simulation ? Simulation->IsMoving() : mVehicleMovement->GetModifiedThrottleInput() > 0.f );
}

float AKRWheeledVehicle::GetFuelBurnRatio() const { return mIsSimulated ? 1.f : mVehicleMovement->GetModifiedThrottleInput(); }

float AKRWheeledVehicle::GetTotalFuelEnergy() const
{
	TArray<FInventoryStack> Stacks;
	mFuelInventory->GetInventoryStacks( Stacks );
	float Energy = mCurrentFuelAmount;
	for( const FInventoryStack& Stack : Stacks )
	{
		// A rest of 30 and 10 items of 300 each give 3030.
		Energy += Stack.NumItems * UKRItemDescriptor::GetEnergyValue( Stack.Item.ItemClass );
	}
	return Energy;
}

bool AKRWheeledVehicle::HasFullTank() const
{
	TArray<FInventoryStack> Stacks;
	mFuelInventory->GetInventoryStacks( Stacks );
	// One full stack is enough, whatever the other slots hold.
	return Stacks.ContainsByPredicate(
		[]( const FInventoryStack& stack ) { return stack.NumItems == UKRItemDescriptor::GetStackSize( stack.Item.ItemClass ); } );
}

float AKRWheeledVehicle::GetMaxFuelEnergy( TSubclassOf<UKRItemDescriptor> fuelClass )
{
	return fuelClass ? UKRItemDescriptor::GetStackSize( fuelClass ) * UKRItemDescriptor::GetEnergyValue( fuelClass ) : 0.f;
}

float AKRWheeledVehicle::GetMaxFuelEnergy() const { return mInfo ? GetMaxFuelEnergy( mInfo->mCurrentFuelClass ) : 0.f; }

void AKRWheeledVehicle::BurnFuel( float deltaTime )
{
	for( float Needed = TakeFuelToBurn( deltaTime ); Needed > 0.f; )
	{
		// If 10 is needed, 4 remain and the next item holds 300, the first pass burns 4 and the
		// second 6, which leaves 294.
		const float Burnt = FMath::Clamp( mCurrentFuelAmount, 0.f, Needed );
		Needed -= Burnt;
		mCurrentFuelAmount -= Burnt;
		mFuelConsumedWhileRecording += Burnt;
		if( mCurrentFuelAmount <= 0.f && !LoadNextFuelItem() )
		{
			ShutDownEngineWithoutFuel();
			return;
		}
	}
}

// Overwrites the current amount, so call it only once that is used up.
bool AKRWheeledVehicle::LoadNextFuelItem()
{
	if( const int32 Slot = FindFuelSlot(); Slot != INDEX_NONE )
	{
		// The class is read before the removal, which may empty the slot.
		mInfo->mCurrentFuelClass = mFuelInventory->GetStackFromIndex( Slot ).Item.ItemClass;
		mCurrentFuelAmount = UKRItemDescriptor::GetEnergyValue( mInfo->mCurrentFuelClass );
		mFuelInventory->RemoveFromIndex( Slot, 1 );
	}
	return mCurrentFuelAmount > 0.f;
}

void AKRWheeledVehicle::ShutDownEngineWithoutFuel()
{
	if( mIsEngineOn && !HasFuel() )
	{
		mVehicleMovement->PlayShutDownEngineAudio( true );
	}
}

// --- The fuel of a path ---

float AKRWheeledVehicle::CalculateFuelNeed() const
{
	return mTargetList ? FMath::Max( 0.f, mTargetList->GetPathFuelConsumption() - GetTotalFuelEnergy() ) : 0.f;
}

bool AKRWheeledVehicle::IsSufficientFuelType( TSubclassOf<UKRItemDescriptor> fuelClass ) const
{
	// A single full stack has to cover the whole path. Without a path, an info or a current fuel
	// class, any fuel passes.
	return !mTargetList || !mInfo || !mInfo->GetCurrentFuelClass() || GetMaxFuelEnergy( fuelClass ) >= mTargetList->GetPathFuelConsumption();
}

// On a path the returned energy is booked as taken, so call this once for each burn.
float AKRWheeledVehicle::TakeFuelToBurn( float deltaTime )
{
	if( !mHasAutomatedFuelConsumption || !mTargetList )
	{
		return FMath::Abs( mFuelConsumption * GetFuelBurnRatio() * deltaTime );
	}
	constexpr float MaxCatchUp = 2.f;
	const float PathSeconds = mInfo->GetSimulationMovement()->GetTimeSpentOnRegularPath() - mAutomatedFuelConsumptionStart;
	const float Owed = PathSeconds * mTargetList->GetPathFuelConsumptionRate() - mActualAutomatedFuelConsumptionSinceStart;
	// With 10 seconds at a rate of 2 and 15 already taken, 5 is owed. If mFuelConsumption is 3 and
	// the frame 0.5 seconds, the limit is 2 * 3 * 0.5 = 3, so 2 stays for later frames. An account
	// that is ahead burns nothing.
	const float Energy = FMath::Clamp( Owed, 0.f, MaxCatchUp * mFuelConsumption * deltaTime );
	mActualAutomatedFuelConsumptionSinceStart += Energy;
	return Energy;
}

// Start time and sum are reset together; otherwise old debt or credit would carry over.
void AKRWheeledVehicle::StartAutomatedFuelConsumption()
{
	mHasAutomatedFuelConsumption = true;
	mAutomatedFuelConsumptionStart = mInfo->GetSimulationMovement()->GetTimeSpentOnRegularPath();
	mActualAutomatedFuelConsumptionSinceStart = 0.f;
}

void AKRWheeledVehicle::RestartFuelAccountAfterRefueling()
{
	if( mWasFuelAdded && mHasAutomatedFuelConsumption )
	{
		StartAutomatedFuelConsumption();
		mWasFuelAdded = false;
	}
}
