/*
 * Carries out a dismantle request and works out the refund shown before it. A client turns its
 * lightweight temporaries into bundles of class and index, since the server is to look the
 * instances up itself. The server then completes and sorts the actors, removes the lightweights,
 * dismantles the actors one by one, and puts the collected refund into the inventory or on the
 * ground. Actors that refuse are reported back so that their marks come off. The preview joins two
 * sums: the server's for full actors, which is replicated, and a local one for lightweights.
 */
#include "Equipment/KRBuildGunDismantle.h"

#include "Algo/TopologicalSort.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRStatisticsSubsystem.h"

namespace
{
	TAutoConsoleVariable<bool> CVarDismantleTopologicalSort( TEXT( "KR.DismantleTopologicalSort" ), true,
		TEXT( "1 = topologically sort buildings that have dismantle dependencies; 0 = legacy behavior (no sorting)" ) );

	// Puts the dependencies of an actor ahead of it. If A names B as a dependency, the order
	// becomes B, A. Cycles are allowed, so actors that depend on each other do not make the sort
	// fail.
	void SortByDismantleDependencies( TArray<AActor*>& actors )
	{
		const auto GetDependencies = []( const AActor* actor )
		{
			TArray<AActor*> Dependencies;
			IKRDismantleInterface::Execute_GetDismantleDependencies( actor, Dependencies );
			return Dependencies;
		};
		if( CVarDismantleTopologicalSort.GetValueOnGameThread() )
		{
			Algo::KahnTopologicalSort( actors, GetDependencies, Algo::ETopologicalSort::AllowCycles );
		}
	}

	// Actors that are not buildables have no such mark and are passed over.
	void SetDismantleRequested( const TArray<AActor*>& actors, bool isRequested )
	{
		for( AActor* const Actor : actors )
		{
			if( AKRBuildable* const Buildable = Cast<AKRBuildable>( Actor ) )
			{
				Buildable->SetIsDismantleRequested( isRequested );
			}
		}
	}

	// Keeps one bundle per class, so indices 4 and 9 of the same class end up in one array. The
	// returned reference points into the bundles and must be used before another bundle is added,
	// because growth can move them.
	TArray<int32>& FindOrAddRemovalIndices( TArray<FDismantleLightweightBundle>& bundles, TSubclassOf<AKRBuildable> buildableClass )
	{
		for( FDismantleLightweightBundle& Bundle : bundles )
		{
			if( Bundle.BuildableClass == buildableClass )
			{
				return Bundle.RemovalIndices;
			}
		}
		FDismantleLightweightBundle& Bundle = bundles.AddDefaulted_GetRef();
		Bundle.BuildableClass = buildableClass;
		return Bundle.RemovalIndices;
	}

	/** Where the refund of a request without actors is dropped. */
	struct FLightweightDropSpot
	{
		/** Takes the place of the last instance of the bundles, which must be sanitized and not yet removed. */
		FLightweightDropSpot( UWorld* world, const TArray<FDismantleLightweightBundle>& bundles )
		{
			if( !bundles.IsEmpty() )
			{
				const FRuntimeBuildableInstanceData& Lightweight = *AKRLightweightBuildableSubsystem::Get( world )->FindValidLightweight(
					bundles.Last().BuildableClass, bundles.Last().RemovalIndices.Last() );
				Location = Lightweight.Transform.GetLocation();
				ActorToIgnore = Lightweight.InstanceHandles[ 0 ]->GetOwner();
			}
		}

		FVector Location = FVector::ZeroVector;
		AActor* ActorToIgnore = nullptr;
	};

	void MergeRefundStacks( TArray<FInventoryStack>& out_total, const TArray<FInventoryStack>& stacks )
	{
		for( const FInventoryStack& Stack : stacks )
		{
			UKRInventoryLibrary::MergeInventoryItem( out_total, Stack );
		}
	}
}

// --- The request ---

TArray<FDismantleLightweightBundle> UKRBuildGunStateDismantle::PrepareRequestOnClient( TArray<AActor*>& actors ) const
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	// This runs before the loop takes the temporaries out of the array, so they are marked as
	// well. Client_NotifyActorsFailedDismantle takes the mark back from actors that the server
	// could not dismantle.
	SetDismantleRequested( actors, true );

	TArray<FDismantleLightweightBundle> Bundles;
	// Runs backwards because entries are removed on the way. Removing index 1 of three moves only
	// the entry from index 2, which has already been handled, and the loop goes on with index 0.
	for( int32 Index = actors.Num() - 1; Index >= 0; --Index )
	{
		// A proxy stays in the list of actors, for it is dismantled as an actor itself. Only the
		// lightweights it holds are added to the bundles.
		if( const AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( actors[ Index ] ); Proxy && Proxy->HasAnyLightweightInstances() )
		{
			for( const FBuildableClassLightweightIndices& Entry : Proxy->GetLightweightClassAndIndices() )
			{
				FindOrAddRemovalIndices( Bundles, Entry.BuildableClass ).Append( Entry.Indices );
			}
		}
		else if( KRBuildGunTargets::IsLightweightTemporary( actors[ Index ] ) )
		{
			AKRBuildable* const Temporary = CastChecked<AKRBuildable>( actors[ Index ] );
			FindOrAddRemovalIndices( Bundles, Temporary->GetClass() ).Add( Lightweights->GetRuntimeDataIndexForBuildable( Temporary ) );
			actors.RemoveAt( Index );
		}
	}
	return Bundles;
}

void UKRBuildGunStateDismantle::Server_DismantleActors_Implementation(
	const TArray<AActor*>& selectedActors, const TArray<FDismantleLightweightBundle>& lightweightBundles )
{
	// The server finds the children itself, and the same step drops null, repeated and
	// undismantlable entries from what the client sent.
	TArray<AActor*> Actors = ExpandWithChildren( selectedActors );
	if( !HasLivingPlayer() )
	{
		// Nothing has been removed at this point, so it is enough to tell the client to take its
		// marks back.
		Client_NotifyActorsFailedDismantle( Actors );
		return;
	}
	SortByDismantleDependencies( Actors );
	// The list covers the whole request, children included, while it is being worked on.
	// ClearPendingSelectedActors empties it at the end.
	mPendingDismantleActors = Actors;

	const bool NoBuildCost = IsBuildingFree();
	// The order of these steps matters. The drop spot and the removal use the instances without
	// checking them for null, so the bundles must be sanitized first, and the drop spot must read
	// its instance before that is removed.
	const TArray<FDismantleLightweightBundle> Bundles = SanitizeLightweightRemovalBundles( lightweightBundles );
	const FLightweightDropSpot DropSpot( GetWorld(), Bundles );
	TArray<FInventoryStack> Refunds;
	RemoveLightweightInstances( Bundles, Refunds, NoBuildCost );

	// The children of a blueprint proxy can be temporaries of the lightweights that have just been removed and refunded.
	Actors.RemoveAll( &KRBuildGunTargets::IsIdleTemporary );

	// The mark keeps the belts and pipes of the request from being merged when an attachment between them falls.
	SetDismantleRequested( Actors, true );
	TArray<AActor*> Failures;
	for( AActor* const Actor : Actors )
	{
		Internal_DismantleActor( Actor, Failures, Refunds, NoBuildCost );
	}

	const TArray<FInventoryStack> Rest = UKRInventoryLibrary::AddStacks( *GetPlayerInventory(), Refunds );
	// What AddStacks hands back is dropped in the world, at the last actor of the request if there
	// is one. Without actors the refund can only come from lightweights, so the bundles were not
	// empty and the drop spot holds a real location.
	if( !Rest.IsEmpty() && !Actors.IsEmpty() )
	{
		DropRefund( *Actors.Last(), Rest );
	}
	else if( !Rest.IsEmpty() )
	{
		FDismantleHelpers::DropRefundOnGroundNoActor( GetWorld(), DropSpot.Location, DropSpot.ActorToIgnore, Rest );
	}

	if( !Failures.IsEmpty() )
	{
		// The marks come off on the server as well as on the client, so that actors that remain
		// standing can be requested again.
		SetDismantleRequested( Failures, false );
		Client_NotifyActorsFailedDismantle( Failures );
	}
	ClearPendingSelectedActors();
}

TArray<FDismantleLightweightBundle> UKRBuildGunStateDismantle::SanitizeLightweightRemovalBundles( const TArray<FDismantleLightweightBundle>& bundles ) const
{
	TArray<FDismantleLightweightBundle> Sanitized;
	// Shared by all bundles, because one instance may be named twice in a bundle or in two bundles
	// of the same class. With the valid indices 3, 3 in one and 3, 7 in the next, what remains is
	// 3 and 7. A repeated entry would be looked up again after its removal and give a null
	// pointer.
	TSet<FLightweightBuildableKey> Named;
	// Each bundle is copied, since the ones received are const and the indices are filtered in
	// place.
	for( FDismantleLightweightBundle Bundle : bundles )
	{
		SanitizeLightweightRemovalBundle( Bundle );
		Bundle.RemovalIndices.RemoveAll(
			[ &Named, Class = Bundle.BuildableClass.Get() ]( int32 index )
			{
				bool WasNamed = false;
				Named.Add( FLightweightBuildableKey{ Class, index }, &WasNamed );
				return WasNamed;
			} );
		// Empty bundles are left out because FLightweightDropSpot takes the last index of the last
		// bundle without asking whether there is one.
		if( !Bundle.RemovalIndices.IsEmpty() )
		{
			Sanitized.Add( MoveTemp( Bundle ) );
		}
	}
	return Sanitized;
}

void UKRBuildGunStateDismantle::SanitizeLightweightRemovalBundle( FDismantleLightweightBundle& bundle ) const
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	// Without a subsystem every index goes, and no bundle survives. RemoveLightweightInstances can
	// therefore use the subsystem without a null check whenever it has something to remove.
	bundle.RemovalIndices.RemoveAll( [ & ]( int32 index ) { return !Lightweights || !Lightweights->FindValidLightweight( bundle.BuildableClass, index ); } );
}

void UKRBuildGunStateDismantle::RemoveLightweightInstances(
	const TArray<FDismantleLightweightBundle>& bundles, TArray<FInventoryStack>& out_refunds, bool noBuildCost ) const
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	for( const FDismantleLightweightBundle& Bundle : bundles )
	{
		for( const int32 Index : Bundle.RemovalIndices )
		{
			if( !noBuildCost )
			{
				// The refund is read before the instance is removed, as the recipe and the
				// customization are stored with it. The customization is refunded on top of the
				// building itself.
				const FRuntimeBuildableInstanceData& Lightweight = *Lightweights->FindValidLightweight( Bundle.BuildableClass, Index );
				MergeRefundStacks( out_refunds, KRBuildGunTargets::GetRecipeRefund( Lightweight.BuiltWithRecipe ) );
				MergeRefundStacks( out_refunds,
					FFactoryCustomizationData::GetCustomizationRefunds( GetWorld(), Lightweight.CustomizationData, nullptr, Lightweight.BuiltWithRecipe ) );
			}
			Lightweights->RemoveByInstanceIndex( Bundle.BuildableClass, Index );
		}
	}
}

void UKRBuildGunStateDismantle::Internal_DismantleActor(
	AActor* actor, TArray<AActor*>& out_couldNotDismantle, TArray<FInventoryStack>& out_refunds, bool noBuildCost ) const
{
	if( !HasAuthority() )
	{
		return;
	}
	if( !IsValid( actor ) || !IKRDismantleInterface::Execute_CanDismantle( actor ) )
	{
		// A refusing actor does not stop the request. It is noted for the caller, and the other
		// actors are still dismantled.
		out_couldNotDismantle.AddUnique( actor );
		return;
	}

	const UKRInventoryComponent* const Inventory = GetPlayerInventory();
	// The class is counted while the actor still exists. Without an inventory there is no player
	// state to credit, so the count is skipped but the actor is still dismantled.
	if( AKRStatisticsSubsystem* const Statistics = Inventory ? AKRStatisticsSubsystem::Get( GetWorld() ) : nullptr )
	{
		Statistics->Stat_ActorDismantled( actor->GetClass(), Inventory->GetOwningPlayerState() );
	}

	// A wire is part of the refund at both of its ends, so the actor must fall before the next one is asked for its refund.
	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund( actor, Refund, noBuildCost );
	out_refunds.Append( Refund );
	IKRDismantleInterface::Execute_Dismantle( actor );
}

void UKRBuildGunStateDismantle::Client_NotifyActorsFailedDismantle_Implementation( const TArray<AActor*>& failedToDismantle )
{
	SetDismantleRequested( failedToDismantle, false );
}

// --- The refund preview ---

void UKRBuildGunStateDismantle::UpdatePeekDismantleRefunds( bool noBuildCost )
{
	TArray<AActor*> Actors = GetSelectionWithChildren();
	// Lightweight temporaries are left out of the server's sum, because
	// CalculateLightweightRefunds adds them on this machine. Sending them too would count them
	// twice.
	Actors.RemoveAll( &KRBuildGunTargets::IsLightweightTemporary );
	// With authority the call runs at once and the result is ready for the totals below. On a
	// client it arrives later, and OnRep_PeekDismantleRefund then compiles the totals again.
	Server_PeekAtDismantleRefund( Actors, noBuildCost );

	// ClearPendingSelectedActors resets the totals and announces them itself.
	if( HasAuthority() && mIsClearingPendingActors )
	{
		return;
	}
	mHasSelectedFullActors = !Actors.IsEmpty();
	CalculateLightweightRefunds();
	CompileTotalRefunds();
	OnPeekRefundsChanged.Broadcast( this );
}

void UKRBuildGunStateDismantle::Server_PeekAtDismantleRefund_Implementation( const TArray<AActor*>& selectedActors, bool noBuildCostEnabled )
{
	mPeekDismantleRefund = SumRefunds( TSet<AActor*>( selectedActors ).Array(), noBuildCostEnabled ); // A client may name one actor many times.
}

void UKRBuildGunStateDismantle::OnRep_PeekDismantleRefund()
{
	CalculateLightweightRefunds();
	CompileTotalRefunds();
	if( !mIsClearingPendingActors )
	{
		OnPeekRefundsChanged.Broadcast( this );
	}
}

FDismantleRefunds UKRBuildGunStateDismantle::SumRefunds( const TArray<AActor*>& actors, bool noBuildCost ) const
{
	FDismantleRefunds Sum;
	Sum.NumPendingActors = actors.Num();
	for( const AActor* const Actor : actors )
	{
		// An actor may have gone, or may not be dismantlable, by the time a client's list is
		// summed, so each one is tested before it is asked.
		if( IsDismantlable( Actor ) )
		{
			TArray<FInventoryStack> Refund;
			IKRDismantleInterface::Execute_GetDismantleRefund( Actor, Refund, noBuildCost );
			MergeRefundStacks( Sum.PeekDismantleRefund, Refund );
		}
	}
	return Sum;
}

void UKRBuildGunStateDismantle::CalculateLightweightRefunds()
{
	if( IsLocallyControlled() && GetPlayerInventory() )
	{
		// Uses the same selection as UpdatePeekDismantleRefunds but keeps just the temporaries, so
		// the two sums share no actor.
		mLightweightDismantleRefund = SumRefunds(
			GetSelectionWithChildren().FilterByPredicate( &KRBuildGunTargets::IsLightweightTemporary ), IsBuildingFree() );
	}
}

void UKRBuildGunStateDismantle::CompileTotalRefunds()
{
	// Starts from a fresh copy, so repeated calls do not add up. If the server counted 2 actors
	// and 3 temporaries are selected, the total is 5. With no full actor selected, the replicated
	// value is ignored, since it may still describe an earlier selection.
	mTotalDismantleRefund = mHasSelectedFullActors ? mPeekDismantleRefund : FDismantleRefunds();
	mTotalDismantleRefund.NumPendingActors += mLightweightDismantleRefund.NumPendingActors;
	MergeRefundStacks( mTotalDismantleRefund.PeekDismantleRefund, mLightweightDismantleRefund.PeekDismantleRefund );
}
