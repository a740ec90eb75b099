#include "Buildables/KRBuildableConveyorBelt.h"

#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRConnectionSearch.h"
#include "Buildables/KRSplineReplacement.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "KRLogCategories.h"

namespace BeltReplacement
{
	/** Gives the links and items of a belt to a new one, which begins play, and dismantles the old one. */
	static void Exchange( AKRBuildableConveyorBelt& oldBelt, AKRBuildableConveyorBelt& newBelt )
	{
		KRSplineReplacement::MoveOuterLinks( oldBelt, oldBelt, newBelt, newBelt );
		newBelt.AddItems( oldBelt.TakeItems() );
		newBelt.DeferredBeginPlay();
		IKRDismantleInterface::Execute_Dismantle( &oldBelt );
	}

	/** Returns how much of a belt the build gun cannot hit at this end because the body of an attachment or a lift surrounds it. */
	static float GetHiddenLength( const UKRFactoryConnectionComponent& end )
	{
		// These bodies reach up to 100 from their centre. Hardly anybody can aim at the little that shows beyond it.
		constexpr double Reach = 120.0;
		const UKRFactoryConnectionComponent* const Partner = KRConnectionSearch::FindPartner( end );
		const AKRBuildable* const Building = Partner ? Partner->GetOuterBuildable() : nullptr;
		if( Cast<AKRBuildableConveyorLift>( Building ) )
		{
			return Reach; // The belt ends in the middle of the shaft.
		}
		return Cast<AKRBuildableConveyorAttachment>( Building )
			? static_cast<float>( Reach - ( ( Building->GetActorLocation() - end.GetComponentLocation() ) | end.GetForwardVector() ) )
			: 0.f;
	}

	/** Returns the next belt beyond a belt's end, also straight through an attachment, if the build gun cannot hit any of it; otherwise null. */
	static AKRBuildableConveyorBelt* FindHiddenBelt( const UKRFactoryConnectionComponent& end )
	{
		const UKRFactoryConnectionComponent* Next = KRConnectionSearch::FindPartner( end );
		if( Next && Next->GetOwner()->IsA<AKRBuildableConveyorAttachment>() )
		{
			const UKRFactoryConnectionComponent& Near = *Next;
			for( const UKRFactoryConnectionComponent* const Far : TInlineComponentArray<UKRFactoryConnectionComponent*>( Near.GetOwner() ) )
			{
				if( Far->GetDirection() != Near.GetDirection() && ( Far->GetForwardVector() | Near.GetForwardVector() ) < -0.9 )
				{
					Next = KRConnectionSearch::FindPartner( *Far );
				}
			}
		}
		AKRBuildableConveyorBelt* const Belt = Next ? Cast<AKRBuildableConveyorBelt>( Next->GetOwner() ) : nullptr;
		const bool IsHidden = Belt && !Belt->IsAboutToBeDismantled()
			&& Belt->GetLength() <= GetHiddenLength( *Belt->GetConnection0() ) + GetHiddenLength( *Belt->GetConnection1() );
		return IsHidden ? Belt : nullptr;
	}
}

TArray<AKRBuildableConveyorBelt*> AKRBuildableConveyorBelt::Split( AKRBuildableConveyorBelt* conveyor, float offset, bool connectNewConveyors )
{
	check( conveyor );
	if( !( offset >= 0.f && offset <= conveyor->mLength ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildableConveyorBelt::Split, failed to split '%s'." ), *conveyor->GetName() );
		return {};
	}

	const auto [ First, Second, FirstLength ] = KRSplineReplacement::SpawnHalves( *conveyor, offset );
	KRSplineReplacement::MoveOuterLinks( *conveyor, *conveyor, *First, *Second );
	if( connectNewConveyors )
	{
		First->mConnection1->SetConnection( Second->mConnection0 );
	}

	for( FConveyorBeltItem& Item : conveyor->TakeItems() )
	{
		const bool IsOnFirst = Item.Offset < FirstLength;
		( IsOnFirst ? First : Second )->mItems.Items.Emplace( MoveTemp( Item.Item ), IsOnFirst ? Item.Offset : Item.Offset - FirstLength );
	}

	IKRDismantleInterface::Execute_Dismantle( conveyor );
	First->DeferredBeginPlay();
	Second->DeferredBeginPlay();
	return { First, Second };
}

AKRBuildableConveyorBelt* AKRBuildableConveyorBelt::Merge( TArray<AKRBuildableConveyorBelt*> conveyors )
{
	AKRBuildableConveyorBelt* const Merged = KRSplineReplacement::SpawnMerged( conveyors, TEXT( "AKRBuildableConveyorBelt::Merge" ) );
	if( !Merged )
	{
		return nullptr;
	}
	KRSplineReplacement::MoveOuterLinks( *conveyors[ 0 ], *conveyors.Last(), *Merged, *Merged );

	// The items of each belt go in front of those of the belts upstream of it.
	float LengthUpstream = 0.f;
	for( AKRBuildableConveyorBelt* const Conveyor : conveyors )
	{
		TArray<FConveyorBeltItem> Items = Conveyor->TakeItems();
		for( FConveyorBeltItem& Item : Items )
		{
			Item.Offset += LengthUpstream;
		}
		Merged->mItems.Items.Insert( MoveTemp( Items ), 0 );
		LengthUpstream += Conveyor->mLength;
	}

	Merged->DeferredBeginPlay();
	for( AKRBuildableConveyorBelt* const Conveyor : conveyors )
	{
		IKRDismantleInterface::Execute_Dismantle( Conveyor );
	}
	return Merged;
}

AKRBuildableConveyorBelt* AKRBuildableConveyorBelt::Respline( AKRBuildableConveyorBelt* conveyor, const TArray<FSplinePointData>& newSplineData )
{
	check( conveyor );
	check( newSplineData.Num() >= 2 );

	AKRBuildableConveyorBelt* const Resplined = KRSplineReplacement::SpawnReplacement( *conveyor, conveyor->GetActorTransform(), newSplineData, false );
	BeltReplacement::Exchange( *conveyor, *Resplined );
	return Resplined;
}

TArray<AKRBuildableConveyorBelt*> AKRBuildableConveyorBelt::FindHiddenBelts( float speed ) const
{
	TArray<AKRBuildableConveyorBelt*> Found;
	for( const bool IsDownstream : { false, true } )
	{
		const AKRBuildableConveyorBelt* Last = this;
		while( AKRBuildableConveyorBelt* const Hidden = BeltReplacement::FindHiddenBelt( IsDownstream ? *Last->GetConnection1() : *Last->GetConnection0() ) )
		{
			if( Hidden->GetSpeed() >= speed || Hidden == this || Found.Contains( Hidden ) )
			{
				break;
			}
			Found.Add( Hidden );
			Last = Hidden;
		}
	}
	return Found;
}

void AKRBuildableConveyorBelt::Upgrade_Implementation( AActor* newActor )
{
	Super::Upgrade_Implementation( newActor );
	AKRBuildableConveyorBelt* const NewBelt = Cast<AKRBuildableConveyorBelt>( newActor );
	if( !NewBelt )
	{
		return;
	}
	NewBelt->AddItems( TakeItems() );

	// Nobody can aim at a hidden piece of belt, and a slow one would hold up the line for good. So it counts as a part of the belt beside it.
	for( AKRBuildableConveyorBelt* const Hidden : NewBelt->FindHiddenBelts( NewBelt->GetSpeed() ) )
	{
		Hidden->GetDismantleRefundReturns( mHiddenReturns );
		AKRBuildableConveyorBelt* const Faster = KRSplineReplacement::SpawnReplacement(
			*NewBelt, Hidden->GetActorTransform(), Hidden->GetSplinePointData(), false );
		Faster->SetCustomizationData_Native( Hidden->mCustomizationData, false );
		Faster->SetBlueprintProxy( Hidden->GetBlueprintProxy() );
		BeltReplacement::Exchange( *Hidden, *Faster );
	}
}

void AKRBuildableConveyorBelt::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	if( !noBuildCostEnabled )
	{
		out_refund.Append( mHiddenReturns );
	}
	Super::GetDismantleRefund_Implementation( out_refund, noBuildCostEnabled ); // This also merges the stacks.
}
