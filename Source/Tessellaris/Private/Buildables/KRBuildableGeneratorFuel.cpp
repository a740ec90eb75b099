/*
 * Burns items or fluid from an inventory slot to deliver power, at the rate at which power is
 * really drawn, and can use up a supplemental resource alongside. BeginPlay settles the fuel list
 * first, since the slots are laid out by it, and then caches the inputs. On the server,
 * Factory_Tick fills the slots from belts and pipes, while the production tick moves whole loads
 * from the slots into mCurrentFuelAmount and mCurrentSupplementalAmount and draws these down.
 * Clients don't work out whether there is fuel, but read cached flags that the server replicates.
 */
#include "Buildables/KRBuildableGeneratorFuel.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Resources/KRFluidForm.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableGeneratorFuel )

namespace FuelGenerator
{
	// Both names must match their fields exactly, because GetConditionalReplicatedProps and
	// Consume identify the property by name.
	static const FName FuelAmountName( TEXT( "mCurrentFuelAmount" ) );
	static const FName SupplementalAmountName( TEXT( "mCurrentSupplementalAmount" ) );

	// Compares exact classes, so a recipe that makes a subclass of the item does not count.
	static bool IsProductOfAny( const UClass* itemClass, const TArray<TSubclassOf<UKRRecipe>>& recipes )
	{
		const auto IsItem = [ itemClass ]( const FItemAmount& product ) { return product.ItemClass.Get() == itemClass; };
		return recipes.ContainsByPredicate( [ & ]( TSubclassOf<UKRRecipe> recipe ) { return UKRRecipe::GetProducts( recipe ).ContainsByPredicate( IsItem ); } );
	}
}

AKRBuildableGeneratorFuel::AKRBuildableGeneratorFuel()
{
	mCanChangePotential = true;
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
}

void AKRBuildableGeneratorFuel::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableGeneratorFuel, mAvailableFuelClasses, COND_InitialOnly );
	FDoRepLifetimeParams Pushed;
	// A push-based property is not compared until it is marked dirty, so a write to one of these
	// fields needs MARK_PROPERTY_DIRTY_FROM_NAME beside it, or clients may keep the old value.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableGeneratorFuel, mFuelClassesInInventory, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableGeneratorFuel, mHasFuelCached, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableGeneratorFuel, mHasSupplementalCached, Pushed );

	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableGeneratorFuel, mCurrentFuelClass, Pushed );
}

void AKRBuildableGeneratorFuel::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	// The amounts change with each tick that burns, and go out through mPropertyReplicator.
	// Consume marks them there, not with the push-model macro.
	outProps.Emplace( StaticClass(), FuelGenerator::FuelAmountName );
	outProps.Emplace( StaticClass(), FuelGenerator::SupplementalAmountName );
}

// Moves the hard class references into the soft list, which is the one that the rest of the code
// reads. Emptying mFuelClasses lets go of the hard references, so they no longer keep the fuels
// loaded.
void AKRBuildableGeneratorFuel::PostLoad()
{
	Super::PostLoad();
	for( const TSubclassOf<UKRItemDescriptor>& Fuel : mFuelClasses )
	{
		mDefaultFuelClasses.AddUnique( TSoftClassPtr<UKRItemDescriptor>( Fuel.Get() ) );
	}
	mFuelClasses.Empty();
}

void AKRBuildableGeneratorFuel::BeginPlay()
{
	Super::BeginPlay();

	if( HasAuthority() )
	{
		ResolveFuelClasses();
		if( mPowerInfo )
		{
			mPowerInfo->SetFullBlast( mIsFullBlast );
		}
	}
	LayOutFuelInventory();
	mFuelInventory->SetReplicationRelevancyOwner( this );
	CacheInputs();
}

void AKRBuildableGeneratorFuel::ResolveFuelClasses()
{
	for( const TSoftClassPtr<UKRItemDescriptor>& Reference : mDefaultFuelClasses )
	{
		// A pending reference is set, but its class is not in memory yet. LoadSynchronous then
		// blocks until it is loaded, hence the warning.
		if( Reference.IsPending() )
		{
			UE_LOG( LogGame, Warning, TEXT( "Had to synchronous load fuel class [%s] as it wasn't loaded by schematics yet" ), *Reference.ToString() );
		}
		if( const TSubclassOf<UKRItemDescriptor> Fuel = Reference.LoadSynchronous() )
		{
			mAvailableFuelClasses.AddUnique( Fuel );
		}
	}

	if( mAvailableFuelClasses.IsEmpty() )
	{
		UE_LOG( LogGame, Error, TEXT( "%s has no fuel, so it makes no power." ), *GetClass()->GetName() );
		// Leaving here also keeps the read of index 0 below off an empty array.
		return;
	}
	// The first fuel decides between belts and pipes for the whole generator. From a solid, a
	// fluid and another solid, the fluid is dropped and two fuels remain.
	mFuelIsFluid = IsFluidItem( mAvailableFuelClasses[ 0 ] );
	const int32 NumOfOtherForm = mAvailableFuelClasses.RemoveAll(
		[ this ]( TSubclassOf<UKRItemDescriptor> fuel ) { return IsFluidItem( fuel ) != mFuelIsFluid; } );
	UE_CLOG(
		NumOfOtherForm > 0, LogGame, Error, TEXT( "%s mixes solid and fluid fuels, so it burns only those that are like the first." ), *GetClass()->GetName() );
	UE_CLOG( mRequiresSupplementalResource && !IsFluidItem( mSupplementalResourceClass ), LogGame, Error,
		TEXT( "The supplemental resource of %s is not a fluid, so no pipe brings it." ), *GetClass()->GetName() );
}

void AKRBuildableGeneratorFuel::LayOutFuelInventory()
{
	// Fuel and supplemental resource must not share a slot. The supplemental index is judged only
	// if that resource is required.
	const bool IsSupplementalSlotValid = mSupplementalInventoryIndex >= 0 && mSupplementalInventoryIndex != mFuelInventoryIndex;
	if( mFuelInventoryIndex < 0 || ( mRequiresSupplementalResource && !IsSupplementalSlotValid ) )
	{
		UE_LOG( LogGame, Error, TEXT( "%s has an invalid slot index, so it uses the first two slots." ), *GetClass()->GetName() );
		mFuelInventoryIndex = 0;
		mSupplementalInventoryIndex = 1;
	}

	// The filter gets no help from the slot index, so the supplemental slot is narrowed to its one
	// class further down.
	mFuelInventory->mClassFilter.BindUObject( this, &AKRBuildableGeneratorFuel::FilterFuelClasses );
	// The highest used index plus one gives the size: fuel in slot 0 and a supplemental in slot 1
	// make two slots, and fuel in slot 0 alone makes one.
	mFuelInventory->SetDefaultSize( FMath::Max( mFuelInventoryIndex, mRequiresSupplementalResource ? mSupplementalInventoryIndex : 0 ) + 1 );
	if( mFuelIsFluid )
	{
		mFuelInventory->AddArbitrarySlotSize( mFuelInventoryIndex, GetScaledFluidStackSize() );
	}
	if( mRequiresSupplementalResource )
	{
		mFuelInventory->AddArbitrarySlotSize( mSupplementalInventoryIndex, GetScaledFluidStackSize() );
		mFuelInventory->SetAllowedItemOnIndex( mSupplementalInventoryIndex, mSupplementalResourceClass );
	}
}

// Must run once only, because Add would enter each connection a second time and the tick would
// then serve it twice.
void AKRBuildableGeneratorFuel::CacheInputs()
{
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mCachedInputConnections.Add( Connection );
		}
	}
	for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( this ) )
	{
		if( Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER )
		{
			mCachedPipeInputConnections.Add( Connection );
		}
	}
}

// A subclass of a listed fuel is a fuel too. The energy value must be above zero, or LoadFuel
// would use up items and still leave mCurrentFuelAmount at zero.
bool AKRBuildableGeneratorFuel::IsValidFuel( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	return itemClass && UKRItemDescriptor::GetEnergyValue( itemClass ) > 0.f
		&& mAvailableFuelClasses.ContainsByPredicate( [ & ]( TSubclassOf<UKRItemDescriptor> fuel ) { return itemClass->IsChildOf( fuel ); } );
}

bool AKRBuildableGeneratorFuel::FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const
{
	// TSubclassOf yields null for a class that is not an item descriptor, so such an object is
	// refused below.
	const TSubclassOf<UKRItemDescriptor> ItemClass = object.Get();
	return ItemClass && ( IsValidSupplementalResource( ItemClass ) || IsValidFuel( ItemClass ) );
}

// Gives null for an empty slot or an invalid index, which HoldsLoad sorts out before the stack is
// read.
TSubclassOf<UKRItemDescriptor> AKRBuildableGeneratorFuel::GetItemClassInSlot( int32 slot ) const
{
	if( !HoldsLoad( slot, 1 ) )
	{
		return nullptr;
	}
	return mFuelInventory->GetStackFromIndex( slot ).Item.ItemClass;
}

// Loads are taken whole or not at all: with a load of 5, a slot of 4 does not count. A load amount
// of zero is never held, since it could not fill the generator.
bool AKRBuildableGeneratorFuel::HoldsLoad( int32 slot, int32 loadAmount ) const
{
	return loadAmount > 0 && mFuelInventory->IsValidIndex( slot ) && mFuelInventory->GetStackFromIndex( slot ).HasItems()
		&& mFuelInventory->GetStackFromIndex( slot ).NumItems >= loadAmount;
}

// The server counts fuel that is burning or a full load that may follow it. CanLoadFuel lets a
// derived generator refuse that load. A client returns the flag that Factory_Tick keeps up to
// date.
bool AKRBuildableGeneratorFuel::HasFuel() const
{
	return HasAuthority() ? mCurrentFuelAmount > 0.f || ( CanLoadFuel() && HoldsLoad( mFuelInventoryIndex, mFuelLoadAmount ) ) : mHasFuelCached;
}

bool AKRBuildableGeneratorFuel::HasSupplementalResource() const
{
	return HasAuthority() ? mCurrentSupplementalAmount > 0.f || CanLoadSupplemental() : mHasSupplementalCached;
}

// Gives the share of the current load that is left, from 0 to 1. With a load of 2 items at 300
// each, an amount of 150 gives 150 / 600 = 0.25. Without a fuel class there is no load to divide
// by, so the result is 0.
float AKRBuildableGeneratorFuel::GetFuelAmount() const
{
	const float FullLoad = mCurrentFuelClass ? mFuelLoadAmount * UKRItemDescriptor::GetEnergyValue( mCurrentFuelClass ) : 0.f;
	return FullLoad > 0.f ? mCurrentFuelAmount / FullLoad : 0.f;
}

float AKRBuildableGeneratorFuel::GetSupplementalAmount() const
{
	return mRequiresSupplementalResource && mSupplementalLoadAmount > 0 ? mCurrentSupplementalAmount / mSupplementalLoadAmount : 0.f;
}

float AKRBuildableGeneratorFuel::GetSupplementalConsumptionRateCurrent() const
{
	// This is a thousandth of what the production tick takes per second: a production of 100 and a
	// ratio of 2 give 0.2 here, while the tick uses up 200.
	return mPowerInfo ? mPowerInfo->GetRegulatedDynamicProduction() * mSupplementalToPowerRatio / 1000.f : 0.f;
}

// Lists the fuels that the player can make or carries. Each call also rebuilds
// mFuelClassesInInventory for the given inventory, so it changes replicated state.
TArray<TSubclassOf<UKRItemDescriptor>> AKRBuildableGeneratorFuel::GetAvailableFuelClasses( UKRInventoryComponent* instigatorInventory )
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	TArray<TSubclassOf<UKRRecipe>> AvailableRecipes;
	if( Recipes )
	{
		Recipes->GetAllAvailableRecipes( AvailableRecipes );
	}

	TArray<TSubclassOf<UKRItemDescriptor>> Fuels;
	mFuelClassesInInventory.Reset();
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableGeneratorFuel, mFuelClassesInInventory, this );
	for( const TSoftClassPtr<UKRItemDescriptor>& Reference : mDefaultFuelClasses )
	{
		const TSubclassOf<UKRItemDescriptor> Fuel = Reference.LoadSynchronous();
		if( !Fuel )
		{
			continue;
		}
		// A fuel that no recipe makes at all has nothing to unlock, so it is listed from the
		// start. Without a recipe manager, just the carried fuels below can be listed.
		if( Recipes && ( FuelGenerator::IsProductOfAny( Fuel, AvailableRecipes ) || !FuelGenerator::IsProductOfAny( Fuel, Recipes->GetAllRecipes() ) ) )
		{
			Fuels.AddUnique( Fuel );
		}
		if( instigatorInventory && instigatorInventory->HasItems( Fuel, 1 ) && !mAvailableFuelClasses.Contains( Fuel ) )
		{
			mFuelClassesInInventory.AddUnique( Fuel );
			Fuels.AddUnique( Fuel );
		}
	}
	return Fuels;
}

// The test for mPowerInfo matters beyond the start, because the production tick uses that pointer
// unchecked.
bool AKRBuildableGeneratorFuel::CanStartPowerProduction_Implementation() const
{
	return mPowerInfo && mPowerInfo->IsConnected() && HasFuel() && ( !mRequiresSupplementalResource || HasSupplementalResource() );
}

void AKRBuildableGeneratorFuel::SetPendingPotential( float newPendingPotential )
{
	Super::SetPendingPotential( newPendingPotential );
	// Applies the potential at once instead of leaving it pending. It reads the field back, so
	// that whatever Super stored there is what counts.
	SetCurrentPotential( mPendingPotential );
	if( IsProducing() )
	{
		// Capacity is otherwise offered only when production starts, so a running generator would
		// keep the old figure.
		OfferCapacity( GetPowerProductionCapacity() );
	}
}

void AKRBuildableGeneratorFuel::OfferCapacity( float megawatts )
{
	if( mPowerInfo )
	{
		mPowerInfo->SetDynamicProductionCapacity( megawatts );
	}
}

void AKRBuildableGeneratorFuel::Factory_StartPowerProduction_Implementation() { OfferCapacity( GetPowerProductionCapacity() ); }

void AKRBuildableGeneratorFuel::Factory_StopPowerProduction_Implementation() { OfferCapacity( 0.f ); }

void AKRBuildableGeneratorFuel::Factory_TickPowerProduction_Implementation( float dt )
{
	check( HasAuthority() );
	// Only power that is really drawn costs fuel: 150 megawatts over 0.1 seconds take 15 from the
	// amount.
	const float Energy = mPowerInfo->GetRegulatedDynamicProduction() * dt;
	const float Burnt = Consume( Energy, mCurrentFuelAmount, FuelGenerator::FuelAmountName, [ this ] { LoadFuel(); } );
	if( mRequiresSupplementalResource )
	{
		// Follows the fuel really burnt, not the energy asked for. If the fuel runs out after 10
		// of 15, the supplemental is charged for 10.
		Consume( Burnt * mSupplementalToPowerRatio, mCurrentSupplementalAmount, FuelGenerator::SupplementalAmountName, [ this ] { LoadSupplemental(); } );
	}
}

// Takes up to wanted from amount, calling load whenever amount is used up, and returns what it
// got. With 30 wanted, 10 left and loads of 50, it takes 10, loads 50, takes 20 and leaves 30. The
// load callback must write to the very field that amount refers to, as the loop sees the new load
// only through that reference.
float AKRBuildableGeneratorFuel::Consume( float wanted, float& amount, FName amountName, TFunctionRef<void()> load )
{
	const float AmountBefore = amount;
	float Taken = 0.f;
	do
	{
		const float Step = FMath::Max( FMath::Min( wanted, amount ), 0.f );
		amount -= Step;
		wanted -= Step;
		Taken += Step;
		if( amount <= 0.f )
		{
			// Loads as soon as the amount is gone, even if nothing more is wanted. If nothing can
			// be loaded, amount stays at zero and ends the loop.
			load();
		}
	} while( wanted > 0.f && amount > 0.f );

	if( amount != AmountBefore )
	{
		mPropertyReplicator.MarkPropertyDirty( amountName );
	}
	return Taken;
}

void AKRBuildableGeneratorFuel::LoadFuel()
{
	check( HasAuthority() );
	if( HoldsLoad( mFuelInventoryIndex, mFuelLoadAmount ) )
	{
		// The class must be read before the items are removed, as the slot may be empty
		// afterwards.
		mCurrentFuelClass = GetItemClassInSlot( mFuelInventoryIndex );
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableGeneratorFuel, mCurrentFuelClass, this );
		// Overwrites the amount instead of adding to it, so this may run only when the last load
		// is used up, as Consume ensures.
		mCurrentFuelAmount = mFuelLoadAmount * UKRItemDescriptor::GetEnergyValue( mCurrentFuelClass );
		mFuelInventory->RemoveFromIndex( mFuelInventoryIndex, mFuelLoadAmount );
	}
}

void AKRBuildableGeneratorFuel::LoadSupplemental()
{
	check( HasAuthority() );
	if( HoldsLoad( mSupplementalInventoryIndex, mSupplementalLoadAmount ) )
	{
		mCurrentSupplementalAmount = mSupplementalLoadAmount;
		mFuelInventory->RemoveFromIndex( mSupplementalInventoryIndex, mSupplementalLoadAmount );
	}
}

void AKRBuildableGeneratorFuel::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	Factory_CollectFuel( dt );
	if( mRequiresSupplementalResource )
	{
		Factory_CollectSupplemental( dt );
	}
	// Comes after collecting, so that fuel which arrived in this tick counts. As the values differ
	// here, negating the flag gives the new one.
	if( mHasFuelCached != HasFuel() )
	{
		mHasFuelCached = !mHasFuelCached;
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableGeneratorFuel, mHasFuelCached, this );
	}
	if( mHasSupplementalCached != HasSupplementalResource() )
	{
		mHasSupplementalCached = !mHasSupplementalCached;
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableGeneratorFuel, mHasSupplementalCached, this );
	}
}

void AKRBuildableGeneratorFuel::Factory_CollectFuel( float dt )
{
	if( !mFuelIsFluid )
	{
		Factory_GrabIntoSlot( mFuelInventoryIndex, [ this ]( TSubclassOf<UKRItemDescriptor> itemClass ) { return IsValidFuel( itemClass ); } );
		return;
	}
	for( UKRPipeConnectionComponent* const Input : mCachedPipeInputConnections )
	{
		const UKRPipeConnectionComponent* const Partner = Input->GetPipeConnection();
		if( Partner && IsValidFuel( Partner->GetFluidDescriptor() ) )
		{
			// Asks for the fluid that is already stored, if there is one. A pipe that now carries
			// another valid fuel is thus not asked to mix it into the slot.
			const TSubclassOf<UKRItemDescriptor> Stored = GetItemClassInSlot( mFuelInventoryIndex );
			Factory_PullIntoSlot( dt, *Input, mFuelInventoryIndex, Stored ? Stored : Partner->GetFluidDescriptor() );
		}
	}
}

// Uses the same pipe inputs as a fluid fuel does. Each pull names its fluid, which keeps the two
// slots apart.
void AKRBuildableGeneratorFuel::Factory_CollectSupplemental( float dt )
{
	Factory_GrabIntoSlot(
		mSupplementalInventoryIndex, [ this ]( TSubclassOf<UKRItemDescriptor> itemClass ) { return IsValidSupplementalResource( itemClass ); } );
	for( UKRPipeConnectionComponent* const Input : mCachedPipeInputConnections )
	{
		Factory_PullIntoSlot( dt, *Input, mSupplementalInventoryIndex, mSupplementalResourceClass );
	}
}

void AKRBuildableGeneratorFuel::Factory_GrabIntoSlot( int32 slot, TFunctionRef<bool( TSubclassOf<UKRItemDescriptor> )> accepts )
{
	// Runs for each offered item and reads the slot anew, so what an earlier input has just added
	// is counted.
	const auto HasRoom = [ & ]( const FInventoryItem& item )
	{
		const FInventoryStack& Stored = mFuelInventory->GetStackFromIndex( slot );
		// An item with a state does not stack. It would be lost if it were taken off the belt.
		const bool CanStack = Stored.Item.ItemClass == item.ItemClass && !Stored.Item.HasState() && !item.HasState();
		return accepts( item.ItemClass ) && ( !Stored.HasItems() || ( CanStack && Stored.NumItems < mFuelInventory->GetSlotSize( slot, item.ItemClass ) ) );
	};
	for( UKRFactoryConnectionComponent* const Input : mCachedInputConnections )
	{
		Factory_GrabOfferedItems( *Input, nullptr, HasRoom, [ & ]( const FInventoryStack& stack ) { mFuelInventory->AddStackToIndex( slot, stack ); } );
	}
}

void AKRBuildableGeneratorFuel::Factory_PullIntoSlot( float dt, UKRPipeConnectionComponent& input, int32 slot, TSubclassOf<UKRItemDescriptor> fluid )
{
	if( !fluid )
	{
		return; // A pipe would give whatever it holds.
	}
	// Limits the pull to the free space: a slot size of 50000 with 48000 stored leaves room for
	// 2000.
	const int32 Room = mFuelInventory->GetSlotSize( slot, fluid ) - mFuelInventory->GetStackFromIndex( slot ).NumItems;
	FInventoryStack Pulled;
	if( Room > 0 && input.IsConnected() && input.Factory_PullPipeInput( dt, Pulled, fluid, Room ) && Pulled.HasItems() )
	{
		mFuelInventory->AddStackToIndex( slot, Pulled );
	}
}
