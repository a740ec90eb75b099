/*
 * Takes a building out of the world and works out what the player gets back. Dismantle runs once:
 * it empties inventories, cuts conveyor, pipe and wire connections, leaves the subsystems and
 * finally tells the clients. The actor stays for a short time afterwards, and mIsDismantled keeps
 * it from being outlined or dismantled again. Refunds are computed from the live inventories and
 * standing wires, so they have to be read before Dismantle is called.
 */
#include "Buildables/KRBuildable.h"

#include "Buildables/KRBuildableWire.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Kismet/GameplayStatics.h"
#include "Pipes/KRPipeConnectionFactory.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRBackgroundThread.h"

/** How long a dismantled building lives at most, in seconds: long enough for clients to hear of it. */
static constexpr float DismantledBuildableLifeSpan = 2.f;

// Gives null if the first player has no pawn or one of another class, so callers have to allow for
// that.
static AKRCharacterPlayer* GetFirstPlayerCharacter( const AActor* worldContext )
{
	return Cast<AKRCharacterPlayer>( UGameplayStatics::GetPlayerPawn( worldContext, 0 ) );
}

/** Returns the wires that still stand at the building's circuit connections. A wire between two of its own connections is listed once. */
static TArray<AKRBuildableWire*> GetAttachedWires( const AKRBuildable& buildable )
{
	TArray<AKRBuildableWire*> Wires;
	for( const UKRCircuitConnectionComponent* Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( &buildable ) )
	{
		for( AKRBuildableWire* Wire : Connection->GetWires() )
		{
			if( IsValid( Wire ) && !Wire->GetIsDismantled() )
			{
				Wires.AddUnique( Wire );
			}
		}
	}
	return Wires;
}

// A part whose parent still stands is refused. It becomes free once the parent is flagged as
// dismantled or is no longer valid.
bool AKRBuildable::CanDismantle_Implementation() const
{
	// A part goes only together with the building that it belongs to.
	const AKRBuildable* const Parent = Cast<AKRBuildable>( mParentBuildableActor );
	return !mIsDismantled && ( !IsValid( Parent ) || Parent->mIsDismantled );
}

// Names the parent, so that a part aimed at can bring in the building that CanDismantle requires
// to go with it.
void AKRBuildable::GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const
{
	if( IsValid( mParentBuildableActor ) )
	{
		out_dismantleDependencies.Add( mParentBuildableActor );
	}
}

void AKRBuildable::Dismantle_Implementation()
{
	if( mIsDismantled )
	{
		return;
	}
	// Set before any other step, so a call that comes back here during the teardown returns at
	// once. Parts also look at this flag of their parent in CanDismantle.
	mIsDismantled = true;

	if( AKRCharacterPlayer* const Character = GetFirstPlayerCharacter( this ) )
	{
		// Takes the outline away while the building is still whole, and through the interface so
		// that Blueprint overrides run too.
		IKRDismantleInterface::Execute_StopIsLookedAtForDismantle( this, Character );
	}
	for( UKRInventoryComponent* Inventory : TInlineComponentArray<UKRInventoryComponent*>( this ) )
	{
		Inventory->SetLocked( true );
		// From here on the contents are gone, and GetDismantleInventoryReturns finds nothing more
		// to return.
		Inventory->Empty();
	}
	ForceNetUpdate();
	for( UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( this ) )
	{
		Port->ClearConnection();
	}
	for( UKRPipeConnectionComponentBase* Port : TInlineComponentArray<UKRPipeConnectionComponentBase*>( this ) )
	{
		// The port of a machine leaves its network when the pipe lets go of it.
		const bool IsOfMachine = Port->IsConnected() && Port->IsA<UKRPipeConnectionFactory>();
		( IsOfMachine ? Port->GetConnection() : Port )->ClearConnection();
	}
	// The wires come as a separate list, so they may leave their connections while the loop runs.
	// Wires that are already dismantled are not in it.
	for( AKRBuildableWire* Wire : GetAttachedWires( *this ) )
	{
		IKRDismantleInterface::Execute_Dismantle( Wire );
	}
	for( UKRCircuitConnectionComponent* Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( this ) )
	{
		Connection->ClearHiddenConnections();
	}

	if( mIsLightweightTemporary )
	{
		mIsQueuedForDismantle = false;
		// A temporary already handed to the subsystem gets a null pointer here, so its removal is
		// skipped.
		if( AKRLightweightBuildableSubsystem* const Lightweights = mHandedToLightweightSubsystem ? nullptr
																								 : AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
		{
			Lightweights->RemoveByBuildable( this );
		}
	}
	else
	{
		RemoveInstances();
	}
	if( mRemoveBuildableFromSubsystemOnDismantle )
	{
		RemoveFromSubsystem();
	}
	FKRBackgroundThread::RemoveHandles( *this );
	// Comes last, since it starts the life span that ends the actor and by now the connections are
	// cleared.
	NetMulticast_Dismantle();
}

void AKRBuildable::NetMulticast_Dismantle_Implementation()
{
	// This runs on the server and on clients, but only the server starts the countdown. The
	// effects are played by both.
	TurnOffAndDestroy();
	PlayDismantleEffects();
}

void AKRBuildable::DisableCollisionAndPhysics()
{
	SetActorEnableCollision( false );
	for( UPrimitiveComponent* Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		Primitive->SetSimulatePhysics( false );
		Primitive->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	}
}

void AKRBuildable::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	// The actor still exists for a moment after being dismantled and must not light up again in
	// that time.
	if( mIsDismantled )
	{
		return;
	}
	ShowOutlineFor( byCharacter, EOutlineColor::OC_DISMANTLE );
	TogglePendingDismantleMaterial( true );
	mIsLookedAtForDismantle = true;
	MarkComponentsRenderStateDirty();
}

void AKRBuildable::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	HideOutlineFor( byCharacter );
	TogglePendingDismantleMaterial( false );
	// Reset even if the building has been dismantled meanwhile, as Dismantle itself calls this
	// after setting its flag.
	mIsLookedAtForDismantle = false;
}

void AKRBuildable::TogglePendingDismantleMaterial( bool enabled )
{
	// Only switching on has an effect. Switching off is left to HideOutlineFor, which
	// StopIsLookedAtForDismantle calls beforehand.
	if( enabled && !mIsPlayingBuildEffect && !mIsDismantled )
	{
		ShowOutlineFor( GetFirstPlayerCharacter( this ), EOutlineColor::OC_DISMANTLE );
	}
}

void AKRBuildable::TurnOffAndDestroy()
{
	if( HasAuthority() )
	{
		// The delay leaves time for the dismantle message to reach clients before the actor is
		// destroyed.
		SetLifeSpan( DismantledBuildableLifeSpan );
		SetReplicates( !mIsLightweightTemporary ); // Clients hear of a temporary's end through its lightweight.
	}
}

FVector AKRBuildable::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	FVector Origin;
	FVector Extent;
	GetActorBounds( true, Origin, Extent );
	// The radius is the smaller horizontal half-size, so the area stays within the footprint:
	// half-sizes of 400 and 300 give 300. Only colliding components count, and the aimed location
	// plays no part.
	out_radius = static_cast<float>( FMath::Min( Extent.X, Extent.Y ) );
	return GetActorLocation();
}

// Adds up the contents, the build cost, blueprint returns, attached wires and customization. If
// building is free, just the contents come back, because nothing else was paid for.
void AKRBuildable::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	GetDismantleInventoryReturns( out_refund );
	if( !noBuildCostEnabled )
	{
		GetDismantleRefundReturns( out_refund );
		GetDismantleBlueprintReturns( out_refund );
		// The wires go down with the building, so their cost is returned with it. A wire between
		// two of its own connections is listed once and thus refunded once.
		for( const AKRBuildableWire* Wire : GetAttachedWires( *this ) )
		{
			IKRDismantleInterface::Execute_GetDismantleRefund( Wire, out_refund, false );
		}
		out_refund.Append( FFactoryCustomizationData::GetCustomizationRefunds( GetWorld(), mCustomizationData, nullptr, mBuiltWithRecipe ) );
	}
	// Several sources may have added the same item, so the stacks are joined at the end.
	UKRInventoryLibrary::ConsolidateInventoryItems( out_refund );
}

// Adds nothing if the recipe is unknown.
void AKRBuildable::GetDismantleRefundReturns( TArray<FInventoryStack>& out_returns ) const
{
	if( !mBuiltWithRecipe )
	{
		return;
	}
	const int32 Multiplier = GetDismantleRefundReturnsMultiplier();
	for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( mBuiltWithRecipe ) )
	{
		if( Ingredient.Amount > 0 )
		{
			// An ingredient of 5 with a multiplier of 3 returns 15.
			UKRInventoryLibrary::MergeInventoryItem( out_returns, FInventoryStack( Ingredient.Amount * Multiplier, Ingredient.ItemClass ) );
		}
	}
}

void AKRBuildable::GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const
{
	for( const UKRInventoryComponent* Inventory : TInlineComponentArray<UKRInventoryComponent*>( this ) )
	{
		for( int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index )
		{
			const FInventoryStack& Stack = Inventory->GetStackFromIndex( Index );
			// Only solid items can be handed back as stacks; fluids in an inventory are lost with
			// the building.
			if( Stack.HasItems() && UKRItemDescriptor::GetForm( Stack.Item.ItemClass ) == EResourceForm::RF_SOLID )
			{
				UKRInventoryLibrary::MergeInventoryItem( out_returns, Stack );
			}
		}
	}
}

static void AppendStacksAsAmounts( const TArray<FInventoryStack>& stacks, TArray<FItemAmount>& out_amounts )
{
	for( const FInventoryStack& Stack : stacks )
	{
		out_amounts.Emplace( Stack.Item.ItemClass, Stack.NumItems );
	}
}

// Takes the cost from the recipe refund, so it includes the multiplier but not wires,
// customization or contents.
void AKRBuildable::Stat_Cost( TArray<FItemAmount>& out_amount ) const
{
	TArray<FInventoryStack> Stacks;
	GetDismantleRefundReturns( Stacks );
	AppendStacksAsAmounts( Stacks, out_amount );
}

// Lists solid contents alone, by the same rule as the refund.
void AKRBuildable::Stat_StockInventory( TArray<FItemAmount>& out_amount ) const
{
	TArray<FInventoryStack> Stacks;
	GetDismantleInventoryReturns( Stacks );
	AppendStacksAsAmounts( Stacks, out_amount );
}
