/*
 * Burns fuel items from a one-slot inventory to raise the boost that the booster gives to its
 * power grid. Items come in through the input ports, LoadFuel takes one out of the slot, and
 * BurnFuel runs its time down in the producing tick, after which the new boost factor goes to the
 * power info. The server does all of this. Clients follow through replicated fields, most of which
 * have to be marked dirty by name after a write.
 */
#include "Buildables/KRBuildablePowerBooster.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRItemDescriptorPowerBoosterFuel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePowerBooster )

/** The names of the conditionally replicated properties. */
namespace PowerBoosterProperty
{
	// The strings must spell the member names exactly, because the properties are registered and
	// marked dirty by them. Renaming a member means changing its string too.
	static const FName CurrentFuelBoostPercentage = TEXT( "mCurrentFuelBoostPercentage" );
	static const FName AvailableFuelClasses = TEXT( "mAvailableFuelClasses" );
	static const FName CurrentFuelDurationLeft = TEXT( "mCurrentFuelDurationLeft" );
	static const FName CurrentFuelDuration = TEXT( "mCurrentFuelDuration" );
	static const FName CurrentFuelClass = TEXT( "mCurrentFuelClass" );
}

AKRBuildablePowerBooster::AKRBuildablePowerBooster( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
	mFuelInventory->SetDefaultSize( 1 );
}

void AKRBuildablePowerBooster::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients cannot work this out themselves: HasFuel computes it with authority only and
	// otherwise returns the replicated value.
	DOREPLIFETIME( AKRBuildablePowerBooster, mHasFuelCached );
}

void AKRBuildablePowerBooster::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), PowerBoosterProperty::CurrentFuelBoostPercentage );
	outProps.Emplace( StaticClass(), PowerBoosterProperty::AvailableFuelClasses );
	outProps.Emplace( StaticClass(), PowerBoosterProperty::CurrentFuelDurationLeft );
	outProps.Emplace( StaticClass(), PowerBoosterProperty::CurrentFuelDuration );
	outProps.Emplace( StaticClass(), PowerBoosterProperty::CurrentFuelClass );
}

void AKRBuildablePowerBooster::PostInitProperties()
{
	Super::PostInitProperties();
	// Templates, such as the class default object, are left out, since the filter is bound to a
	// single instance.
	if( !IsTemplate() )
	{
		mFuelInventory->mClassFilter.BindUObject( this, &AKRBuildablePowerBooster::FilterFuelClasses );
		mFuelInventory->SetReplicationRelevancyOwner( this );
	}
}

void AKRBuildablePowerBooster::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// Has to come before LoadFuel, which accepts only fuel found in the list filled here. With
		// an empty list the waiting item would be refused.
		ResolveFuelClasses();
		if( IsProducing() && !IsProductionPaused() )
		{
			LoadFuel(); // A save does not keep the burning item. Until the first tick, a loaded grid would lack its boost, and the fuse would blow.
		}
		if( mPowerInfo )
		{
			mPowerInfo->SetBaseProduction( mBasePowerProduction );
			// Set after LoadFuel, so that the factor already counts the item just lit.
			mPowerInfo->SetProductionBoostFactor( GetBoostPercentage() );
		}
	}
	for( UKRFactoryConnectionComponent* Port : GetConnectionComponents() )
	{
		if( Port->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			// Gathered once here, so that collecting input need not sort the ports by direction
			// each time.
			mCachedInputConnections.Add( Port );
		}
	}
}

void AKRBuildablePowerBooster::ResolveFuelClasses()
{
	for( const TSoftClassPtr<UKRItemDescriptorPowerBoosterFuel>& SoftClass : mDefaultFuelClasses )
	{
		// Read before LoadSynchronous, after which a class that had to be loaded would look as if
		// it had been there before.
		const bool WasLoaded = SoftClass.Get() != nullptr;
		UClass* const FuelClass = SoftClass.LoadSynchronous();
		// A class that fails to load or is no booster fuel is left out of the list.
		if( FuelClass && FuelClass->IsChildOf( UKRItemDescriptorPowerBoosterFuel::StaticClass() ) )
		{
			mAvailableFuelClasses.Add( FuelClass );
			UE_CLOG(
				!WasLoaded, LogGame, Warning, TEXT( "Had to synchronous load fuel class [%s] as it wasn't loaded by schematics yet" ), *SoftClass.ToString() );
		}
	}
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::AvailableFuelClasses );
}

// Power here means a connected circuit with an intact fuse. How much the circuit supplies plays no
// part.
bool AKRBuildablePowerBooster::Factory_HasPower() const { return mPowerInfo && mPowerInfo->IsConnected() && !mPowerInfo->IsFuseTriggered(); }

float AKRBuildablePowerBooster::GetProductionProgress() const
{
	// With a duration of 30 and 12 left, the progress is 0.6. The test avoids a division by zero
	// before a first item has been lit.
	return mCurrentFuelDuration > UE_KINDA_SMALL_NUMBER ? ( mCurrentFuelDuration - mCurrentFuelDurationLeft ) / mCurrentFuelDuration : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Taking fuel in

bool AKRBuildablePowerBooster::IsValidFuel( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	return itemClass
		&& mAvailableFuelClasses.ContainsByPredicate( [ itemClass ]( TSubclassOf<UKRItemDescriptor> fuel ) { return itemClass->IsChildOf( fuel ); } );
}

bool AKRBuildablePowerBooster::FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	return object && object->IsChildOf( UKRItemDescriptorPowerBoosterFuel::StaticClass() ) && IsValidFuel( object.Get() );
}

TSubclassOf<UKRItemDescriptor> AKRBuildablePowerBooster::GetWaitingFuelClass() const
{
	if( !mFuelInventory->IsValidIndex( mFuelInventoryIndex ) )
	{
		return nullptr;
	}
	const FInventoryStack& Stack = mFuelInventory->GetStackFromIndex( mFuelInventoryIndex );
	// An item that is no longer accepted as fuel is treated like an empty slot, so it stays where
	// it is and is not burned.
	return Stack.HasItems() && IsValidFuel( Stack.Item.ItemClass ) ? Stack.Item.ItemClass : nullptr;
}

bool AKRBuildablePowerBooster::HasFuel() const
{
	if( HasAuthority() )
	{
		// The item already burning counts as well as the one waiting, so the slot may be empty
		// while this is true.
		mHasFuelCached = mCurrentFuelDurationLeft > 0.f || GetWaitingFuelClass();
	}
	return mHasFuelCached;
}

bool AKRBuildablePowerBooster::HasRoomForFuel( const FInventoryItem& item ) const
{
	// The inventory's filter refuses what is no fuel, and its one slot holds a single stack.
	return !mFuelInventory->IsLocked() && IsValidFuel( item.ItemClass ) && mFuelInventory->HasEnoughSpaceForItem( item );
}

void AKRBuildablePowerBooster::Factory_CollectInput_Implementation()
{
	for( UKRFactoryConnectionComponent* Input : mCachedInputConnections )
	{
		Factory_GrabOfferedItems(
			*Input, nullptr, [ this ]( const FInventoryItem& item ) { return HasRoomForFuel( item ); },
			[ this ]( const FInventoryStack& stack )
			{
				// HasRoomForFuel has approved the item before it is grabbed, so it must fit. The
				// check asserts that exactly one item went in, as a grabbed item that did not fit
				// would be lost.
				const int32 NumAdded = mFuelInventory->AddStackToIndex( mFuelInventoryIndex, stack );
				check( NumAdded == 1 );
			} );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Burning

void AKRBuildablePowerBooster::SetIsProductionPaused( bool isPaused )
{
	Super::SetIsProductionPaused( isPaused );
	// Factory_TickProducing renews the factor only while the booster produces, so a switch to
	// standby has to set it here.
	if( HasAuthority() && mPowerInfo )
	{
		// On standby, no fuel burns. What is left of the burning item goes on when the booster is switched on again.
		mPowerInfo->SetProductionBoostFactor( IsProductionPaused() ? mBaseBoostPercentage : GetBoostPercentage() );
	}
}

void AKRBuildablePowerBooster::Factory_TickProducing( float dt )
{
	check( HasAuthority() );
	Super::Factory_TickProducing( dt );
	BurnFuel( dt );
	// Follows BurnFuel, so that an item lit or used up in this tick counts at once.
	mPowerInfo->SetProductionBoostFactor( GetBoostPercentage() );
}

void AKRBuildablePowerBooster::BurnFuel( float seconds )
{
	// With 0.5 left, a step of 2 and a next item of 10, the old item takes 0.5, the new one is
	// charged 1.5 and keeps 8.5. An item that ends exactly with the step is replaced at once, so
	// no tick passes without a boost while fuel is waiting.
	while( mCurrentFuelDurationLeft <= seconds )
	{
		// The item ends within this step, and the next one is charged with the rest of it.
		seconds -= mCurrentFuelDurationLeft;
		// LoadFuel leaves this untouched when nothing is waiting, so a value still at zero
		// afterwards tells that no fuel was lit.
		mCurrentFuelDurationLeft = 0.f;
		LoadFuel();
		if( mCurrentFuelDurationLeft <= 0.f )
		{
			SetCurrentFuel( nullptr, 0.f );
			// Without this the rest of the step would be subtracted below and push the time left
			// under zero.
			seconds = 0.f;
			break;
		}
	}
	mCurrentFuelDurationLeft -= seconds;
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::CurrentFuelDurationLeft );
}

void AKRBuildablePowerBooster::LoadFuel()
{
	check( HasAuthority() );
	UClass* const FuelClass = GetWaitingFuelClass();
	if( !FuelClass )
	{
		return;
	}
	// The item leaves the slot when it starts to burn, not when it ends. Its class is read
	// beforehand, because the stack may be empty afterwards.
	mFuelInventory->RemoveFromIndex( mFuelInventoryIndex, 1 );
	SetCurrentFuel( FuelClass, UKRItemDescriptorPowerBoosterFuel::GetBoostPercentage( FuelClass ) );
	mCurrentFuelDuration = mCurrentFuelDurationLeft = UKRItemDescriptorPowerBoosterFuel::GetBoostDuration( FuelClass );
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::CurrentFuelDuration );
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::CurrentFuelDurationLeft );
}

void AKRBuildablePowerBooster::SetCurrentFuel( TSubclassOf<UKRItemDescriptor> fuelClass, float boostPercentage )
{
	// A null class with a boost of zero stands for nothing burning. The durations are not touched
	// here, LoadFuel sets them.
	mCurrentFuelClass = fuelClass;
	mCurrentFuelBoostPercentage = boostPercentage;
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::CurrentFuelClass );
	mPropertyReplicator.MarkPropertyDirty( PowerBoosterProperty::CurrentFuelBoostPercentage );
}
