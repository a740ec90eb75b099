/*
 * Adds radioactive-fuel waste to the fuel generator: each load creates a debt of waste items,
 * which is paid into the one-slot output inventory as the fuel burns down. The debt in
 * mWasteLeftFromCurrentFuel belongs to mCurrentFuelClass, so no new load is taken until it is
 * paid. If the output has no room, loading stops and a warning is replicated.
 */
#include "Buildables/KRBuildableGeneratorNuclear.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Resources/KRItemDescriptorNuclearFuel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableGeneratorNuclear )

static const FName NuclearWarningName( TEXT( "mCurrentGeneratorNuclearWarning" ) );

/** Returns the waste that a fuel leaves, or null if it leaves none. */
static TSubclassOf<UKRItemDescriptor> GetWasteOfFuel( TSubclassOf<UKRItemDescriptor> fuel )
{
	// Becomes null for a fuel that is not a nuclear one, which then counts as leaving no waste.
	const TSubclassOf<UKRItemDescriptorNuclearFuel> NuclearFuel = fuel.Get();
	return NuclearFuel ? UKRItemDescriptorNuclearFuel::GetSpentFuelClass( NuclearFuel ) : TSubclassOf<UKRItemDescriptor>();
}

AKRBuildableGeneratorNuclear::AKRBuildableGeneratorNuclear()
{
	mOutputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "OutputInventory" ) );
	mOutputInventory->SetDefaultSize( 1 );
}

void AKRBuildableGeneratorNuclear::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), NuclearWarningName );
}

void AKRBuildableGeneratorNuclear::BeginPlay()
{
	Super::BeginPlay();
	mOutputInventory->SetReplicationRelevancyOwner( this );
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( HasAuthority() && Connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT )
		{
			Connection->SetInventory( mOutputInventory );
		}
	}
}

void AKRBuildableGeneratorNuclear::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	// Comes after Super, so that it works with the fuel amount this tick has left.
	TryProduceWaste();

	const EGeneratorNuclearWarning Warning = FindWarning();
	if( Warning != mCurrentGeneratorNuclearWarning )
	{
		mCurrentGeneratorNuclearWarning = Warning;
		mPropertyReplicator.MarkPropertyDirty( NuclearWarningName );
	}
}

EGeneratorNuclearWarning AKRBuildableGeneratorNuclear::FindWarning() const
{
	// Must be asked first, because a full slot also fails the tests below and would be reported as
	// a mismatch.
	if( IsWasteFull() )
	{
		return EGeneratorNuclearWarning::GNW_WasteFull;
	}
	const bool IsWasteMatching = CanFitWasteOfNextFuelClass() && CanFitOwedWaste();
	return IsWasteMatching ? EGeneratorNuclearWarning::GNW_None : EGeneratorNuclearWarning::GNW_MissmatchBetweenInputAndWaste;
}

bool AKRBuildableGeneratorNuclear::IsWasteFull() const
{
	return !mOutputInventory->IsEmpty() && !mOutputInventory->HasEnoughSpaceForItem( mOutputInventory->GetStackFromIndex( 0 ).Item );
}

bool AKRBuildableGeneratorNuclear::CanFitWasteOf( TSubclassOf<UKRItemDescriptor> fuel ) const
{
	const TSubclassOf<UKRItemDescriptor> Waste = GetWasteOfFuel( fuel );
	return !Waste || mOutputInventory->HasEnoughSpaceForItem( FInventoryItem( Waste ) );
}

// An empty fuel slot gives a null class, which has no waste and therefore fits.
bool AKRBuildableGeneratorNuclear::CanFitWasteOfNextFuelClass() const { return CanFitWasteOf( GetItemClassInSlot( mFuelInventoryIndex ) ); }

bool AKRBuildableGeneratorNuclear::CanFitOwedWaste() const { return mWasteLeftFromCurrentFuel <= 0 || CanFitWasteOf( mCurrentFuelClass ); }

// HasFuel asks this too, so a load that may not be taken does not count as fuel.
bool AKRBuildableGeneratorNuclear::CanLoadFuel() const
{
	check( HasAuthority() );
	// Owed waste that cannot be stored blocks the next load. Without the last test, the generator would go on producing with nothing to burn.
	return !IsWasteFull() && CanFitWasteOfNextFuelClass() && CanFitOwedWaste();
}

void AKRBuildableGeneratorNuclear::LoadFuel()
{
	// Loading replaces mCurrentFuelClass and refills the amount, from which TryProduceWaste works
	// out what is due. Any debt must be cleared before that.
	if( mWasteLeftFromCurrentFuel > 0 || !CanLoadFuel() )
	{
		return;
	}
	Super::LoadFuel();
	// Super loads nothing if the slot lacks a full load. The amount is then still zero, and no
	// waste may be booked.
	if( mCurrentFuelAmount > 0.f && GetWasteOfFuel( mCurrentFuelClass ) )
	{
		mWasteLeftFromCurrentFuel = UKRItemDescriptorNuclearFuel::GetAmountWasteCreated( mCurrentFuelClass.Get() );
	}
}

void AKRBuildableGeneratorNuclear::TryProduceWaste()
{
	if( mWasteLeftFromCurrentFuel <= 0 )
	{
		return;
	}
	const TSubclassOf<UKRItemDescriptor> Waste = GetWasteOfFuel( mCurrentFuelClass );
	if( !Waste )
	{
		// The fuel of a loaded generator may have left the game. Its waste can never be produced, and would block every later load.
		mWasteLeftFromCurrentFuel = 0;
		return;
	}
	// Rounding up holds back at least one item until the fuel is gone. With 10 items per load and
	// 0.45 of it left, 4.5 becomes 5 not yet due, so a debt of 7 pays one item now and one on the
	// next tick.
	const int32 NotYetDue = FMath::CeilToInt( UKRItemDescriptorNuclearFuel::GetAmountWasteCreated( mCurrentFuelClass.Get() ) * GetFuelAmount() );
	if( mWasteLeftFromCurrentFuel > NotYetDue && mOutputInventory->HasEnoughSpaceForItem( FInventoryItem( Waste ) ) )
	{
		// Lowers the debt by what was really stored, so nothing is lost if the stack is refused.
		mWasteLeftFromCurrentFuel -= mOutputInventory->AddStack( FInventoryStack( 1, Waste ) );
	}
}
