#include "Buildables/KRBuildableGeneratorNuclear.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Resources/KRItemDescriptorNuclearFuel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBuildableGeneratorNuclear)

static const FName NuclearWarningName( TEXT( "mCurrentGeneratorNuclearWarning" ) );

/** Returns the waste that a fuel leaves, or null if it leaves none. */
static TSubclassOf<UKRItemDescriptor> GetWasteOfFuel( TSubclassOf<UKRItemDescriptor> fuel )
{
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
	if( IsWasteFull() )
	{
		return EGeneratorNuclearWarning::GNW_WasteFull;
	}
	return CanFitWasteOfNextFuelClass() ? EGeneratorNuclearWarning::GNW_None : EGeneratorNuclearWarning::GNW_MissmatchBetweenInputAndWaste;
}

bool AKRBuildableGeneratorNuclear::IsWasteFull() const
{
	return !mOutputInventory->IsEmpty() && !mOutputInventory->HasEnoughSpaceForItem( mOutputInventory->GetStackFromIndex( 0 ).Item );
}

bool AKRBuildableGeneratorNuclear::CanFitWasteOfNextFuelClass() const
{
	const TSubclassOf<UKRItemDescriptor> Waste = GetWasteOfFuel( GetItemClassInSlot( mFuelInventoryIndex ) );
	return !Waste || mOutputInventory->HasEnoughSpaceForItem( FInventoryItem( Waste ) );
}

void AKRBuildableGeneratorNuclear::LoadFuel()
{
	if( mWasteLeftFromCurrentFuel > 0 || !CanLoadFuel() )
	{
		return;
	}
	Super::LoadFuel();
	// A fuel without a waste class owes nothing: the debt could never be paid, and would block every later load.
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
		return;
	}
	const int32 NotYetDue = FMath::CeilToInt( UKRItemDescriptorNuclearFuel::GetAmountWasteCreated( mCurrentFuelClass.Get() ) * GetFuelAmount() );
	if( mWasteLeftFromCurrentFuel > NotYetDue && mOutputInventory->HasEnoughSpaceForItem( FInventoryItem( Waste ) ) )
	{
		mWasteLeftFromCurrentFuel -= mOutputInventory->AddStack( FInventoryStack( 1, Waste ) );
	}
}
