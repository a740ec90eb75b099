/*
 * Extracts one unit per cycle from a resource node into an output inventory. Production advances
 * on the server only: each tick checks node and space, then stops, starts or continues the cycle,
 * and clients get node, progress, owner and producing flag by replication. The look follows the
 * owning player state: a new owner, or a change in that owner's customization, ends in
 * UpdateCustomizationData, which repaints the primitive components. Node and owner are not set in
 * construction, so the code copes with either being absent.
 */
#include "Equipment/KRPortableMiner.h"

#include "Buildables/KRExtractCycle.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/MeshComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Equipment/KREquipment.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRResourceNode.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPortableMiner )

/** Where the red, green and blue of each colour start in the custom primitive data. */
static constexpr int32 MinerPrimaryColorIndex = 0;
static constexpr int32 MinerSecondaryColorIndex = 3;

AKRPortableMiner::AKRPortableMiner()
{
	bReplicates = true;
	PrimaryActorTick.bCanEverTick = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mOutputInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "OutputInventory" ) );
}

void AKRPortableMiner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPortableMiner, mExtractResourceNode );
	DOREPLIFETIME( AKRPortableMiner, mCurrentExtractProgress );
	DOREPLIFETIME( AKRPortableMiner, mOwningPlayerState );
	DOREPLIFETIME( AKRPortableMiner, mIsProducing );
}

void AKRPortableMiner::BeginPlay()
{
	Super::BeginPlay();
	mOutputInventory->SetDefaultSize( mInventorySize );
	// The server styles the miner even without an owner, which gives it the default colours. A
	// client without an owner skips this. Calling the handler again for the same owner is
	// harmless, as it binds nothing twice.
	if( HasAuthority() || IsValid( mOwningPlayerState ) )
	{
		OnRep_OwningPlayerState( nullptr );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Mining

bool AKRPortableMiner::CanProduce() const
{
	// The node is tested first, since the other conditions and all that Tick does after a true
	// result dereference it. The space test asks for one unit, which is what a cycle yields.
	return IsValid( mExtractResourceNode ) && mExtractResourceNode->HasAnyResources()
		&& mOutputInventory->HasEnoughSpaceForStack( FInventoryStack( 1, mExtractResourceNode->GetResourceClass() ) );
}

void AKRPortableMiner::Tick( float dt )
{
	Super::Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	if( !CanProduce() )
	{
		StopProducing();
	}
	else if( IsProducing() )
	{
		TickProducing( dt );
	}
	else
	{
		// Slot 0 is limited to the node's resource before each start.
		mOutputInventory->SetAllowedItemOnIndex( 0, mExtractResourceNode->GetResourceClass() );
		StartProducing();
	}
}

void AKRPortableMiner::TickProducing( float dt )
{
	// The multiplier scales the time, not the rate: 0.5 with a cycle of 4 seconds gives 2 seconds
	// per unit, and a tick of 0.1 seconds then adds 0.05.
	const float CycleTime = mExtractResourceNode->GetExtractionSpeedMultiplier() * mExtractCycleTime;
	// The division below depends on this check. With an unusable time the progress stands still,
	// while the producing flag stays set.
	if( !KRExtractCycle::IsUsable( CycleTime ) )
	{
		KRExtractCycle::LogUnusableOnce( *this, CycleTime, mHasLoggedBadCycleTime );
		return;
	}
	mCurrentExtractProgress += dt / CycleTime;
	if( mCurrentExtractProgress >= 1.f )
	{
		mOutputInventory->AddStack( FInventoryStack( mExtractResourceNode->ExtractResource( 1 ), mExtractResourceNode->GetResourceClass() ) );
		// Subtracting keeps the surplus that a reset to zero would lose: 0.95 plus 0.1 leaves 0.05
		// for the next unit. One call extracts no more than one unit, even when a long tick covers
		// several cycles.
		mCurrentExtractProgress -= 1.f;
	}
}

TArray<FInventoryStack> AKRPortableMiner::GetDismantleInventoryReturns() const
{
	TArray<FInventoryStack> Stacks;
	mOutputInventory->GetInventoryStacks( Stacks );
	TArray<FInventoryStack> Returns;
	for( const FInventoryStack& Stack : Stacks )
	{
		UKRInventoryLibrary::MergeInventoryItem( Returns, Stack );
	}
	return Returns;
}

// ---------------------------------------------------------------------------------------------------------------------
// Use

void AKRPortableMiner::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

void AKRPortableMiner::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	check( byCharacter );
	if( AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *byCharacter ); HUD && mInteractWidgetClass )
	{
		HUD->OpenInteractUI( mInteractWidgetClass, this );
	}
}

FText AKRPortableMiner::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return FText::Format( LOCTABLE( "Buildables_UI", "Equipment/PortableMiner/LookAtDescription/Open/Pattern" ), KRUseKey::GetName( byCharacter ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The owner and the colours

void AKRPortableMiner::SetOwningPlayerState( AKRPlayerState* playerState )
{
	// Previous is read before the assignment, because the handler must unbind from the old owner.
	// The server calls that handler itself, as replication does so only on clients. Null is
	// allowed and removes the owner.
	if( AKRPlayerState* const Previous = mOwningPlayerState; HasAuthority() && playerState != Previous )
	{
		mOwningPlayerState = playerState;
		OnRep_OwningPlayerState( Previous );
	}
}

void AKRPortableMiner::OnRep_OwningPlayerState( AKRPlayerState* previous )
{
	if( IsValid( previous ) )
	{
		previous->mOnPlayerCustomizationDataChanged.RemoveDynamic( this, &AKRPortableMiner::OnPlayerCustomizationDataChanged );
		previous->mOnReplaced.RemoveAll( this );
	}
	if( IsValid( mOwningPlayerState ) )
	{
		mOwningPlayerState->mOnPlayerCustomizationDataChanged.AddUniqueDynamic( this, &AKRPortableMiner::OnPlayerCustomizationDataChanged );
		// AddUObject does not check for duplicates, hence the test by hand. The broadcast passes a
		// player state to SetOwningPlayerState, which takes it on the server only.
		if( !mOwningPlayerState->mOnReplaced.IsBoundToObject( this ) )
		{
			mOwningPlayerState->mOnReplaced.AddUObject( this, &AKRPortableMiner::SetOwningPlayerState );
		}
	}
	UpdateCustomizationData();
}

void AKRPortableMiner::OnPlayerCustomizationDataChanged( const FPlayerCustomizationData& customizationData ) { UpdateCustomizationData(); }

void AKRPortableMiner::ApplySkin( const AKRPlayerState& owner )
{
	TArray<FName> MeshNames;
	const TArray<UMaterialInterface*> Materials = UKRPlayerEquipmentSkinCustomizationDesc::GetSkinMaterial(
		owner.GetCurrentSkinDescForEquipment( GetClass() ), false, MeshNames );
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		// Only meshes that the skin lists by component name are changed, and the index in
		// Materials is the material slot.
		if( MeshNames.Contains( Mesh->GetFName() ) )
		{
			for( int32 Slot = 0; Slot < Materials.Num(); ++Slot )
			{
				Mesh->SetMaterial( Slot, Materials[ Slot ] );
			}
		}
	}
}

void AKRPortableMiner::UpdateCustomizationData()
{
	// Black remains only if there is neither an owner nor a buildable subsystem. Without an owner,
	// colour slot 0 is used.
	FLinearColor Primary = FLinearColor::Black;
	FLinearColor Secondary = FLinearColor::Black;
	if( IsValid( mOwningPlayerState ) )
	{
		Primary = mOwningPlayerState->GetPlayerCustomizationData().PrimaryColor;
		Secondary = mOwningPlayerState->GetPlayerCustomizationData().SecondaryColor;
		ApplySkin( *mOwningPlayerState );
	}
	else if( const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Primary = Buildables->GetColorSlot_Data( 0 ).PrimaryColor;
		Secondary = Buildables->GetColorSlot_Data( 0 ).SecondaryColor;
	}

	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		Primitive->SetCustomPrimitiveDataVector3( MinerPrimaryColorIndex, FVector( Primary.R, Primary.G, Primary.B ) );
		Primitive->SetCustomPrimitiveDataVector3( MinerSecondaryColorIndex, FVector( Secondary.R, Secondary.G, Secondary.B ) );
	}
}
