#include "Buildables/KRBuildableConveyorBelt.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRSplineShape.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRLogCategories.h"

namespace BeltReplacement
{
	/** Hands the links at the two outer ends of some old belts to the two outer ends of the belts that replace them. */
	static void MoveOuterLinks( const AKRBuildableConveyorBelt& oldFirst, const AKRBuildableConveyorBelt& oldLast, AKRBuildableConveyorBelt& newFirst,
		AKRBuildableConveyorBelt& newLast )
	{
		UKRFactoryConnectionComponent* const Source = oldFirst.GetConnection0()->GetConnection();
		UKRFactoryConnectionComponent* const Target = oldLast.GetConnection1()->GetConnection();
		oldFirst.GetConnection0()->ClearConnection();
		oldLast.GetConnection1()->ClearConnection();

		// Old belts that fed themselves are a closed loop, and so are the new ones.
		if( Source == oldLast.GetConnection1() )
		{
			newFirst.GetConnection0()->SetConnection( newLast.GetConnection1() );
			return;
		}
		if( Source )
		{
			newFirst.GetConnection0()->SetConnection( Source );
		}
		if( Target )
		{
			newLast.GetConnection1()->SetConnection( Target );
		}
	}

	/** Gives the links and items of a belt to a new one, which begins play, and dismantles the old one. */
	static void Exchange( AKRBuildableConveyorBelt& oldBelt, AKRBuildableConveyorBelt& newBelt )
	{
		MoveOuterLinks( oldBelt, oldBelt, newBelt, newBelt );
		newBelt.AddItems( oldBelt.TakeItems() );
		newBelt.DeferredBeginPlay();
		IKRDismantleInterface::Execute_Dismantle( &oldBelt );
	}

	/** Returns how much of a belt the build gun cannot hit at this end because the body of an attachment or a lift surrounds it. */
	static float GetHiddenLength( const UKRFactoryConnectionComponent& end )
	{
		// These bodies reach up to 100 from their centre. Hardly anybody can aim at the little that shows beyond it.
		constexpr double Reach = 120.0;
		const AKRBuildable* const Building = end.GetConnectedBuildable();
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
		AKRBuildable* const Next = end.GetConnectedBuildable();
		AKRBuildableConveyorBelt* Belt = Cast<AKRBuildableConveyorBelt>( Next );
		if( Cast<AKRBuildableConveyorAttachment>( Next ) )
		{
			const UKRFactoryConnectionComponent& Near = *end.GetConnection();
			for( const UKRFactoryConnectionComponent* const Far : TInlineComponentArray<UKRFactoryConnectionComponent*>( Next ) )
			{
				if( Far->GetDirection() != Near.GetDirection() && ( Far->GetForwardVector() | Near.GetForwardVector() ) < -0.9 )
				{
					Belt = Cast<AKRBuildableConveyorBelt>( Far->GetConnectedBuildable() );
				}
			}
		}
		const bool IsHidden = Belt && !Belt->IsAboutToBeDismantled()
			&& Belt->GetLength() <= GetHiddenLength( *Belt->GetConnection0() ) + GetHiddenLength( *Belt->GetConnection1() );
		return IsHidden ? Belt : nullptr;
	}

	/** Returns true if the two belts can become one, and logs why if they cannot. */
	static bool CanMerge( const AKRBuildableConveyorBelt& upstream, const AKRBuildableConveyorBelt& downstream )
	{
		if( downstream.GetConnection0()->GetConnection() != upstream.GetConnection1() )
		{
			UE_LOG( LogHologram, Warning, TEXT( "AKRBuildableConveyorBelt::Merge, failed to merge, '%s' and '%s' are not connected." ), *upstream.GetName(),
				*downstream.GetName() );
			return false;
		}
		if( upstream.GetClass() != downstream.GetClass() )
		{
			UE_LOG( LogHologram, Warning, TEXT( "AKRBuildableConveyorBelt::Merge, failed to merge, '%s' and '%s' are not of the same class." ),
				*upstream.GetName(), *downstream.GetName() );
			return false;
		}
		if( upstream.IsAboutToBeDismantled() || downstream.IsAboutToBeDismantled() )
		{
			// Players often dismantle belts with the attachment between them.
			UE_LOG( LogHologram, Log, TEXT( "AKRBuildableConveyorBelt::Merge, failed to merge, '%s' or '%s' is about to be dismantled." ), *upstream.GetName(),
				*downstream.GetName() );
			return false;
		}
		return true;
	}
}

AKRBuildableConveyorBelt* AKRBuildableConveyorBelt::SpawnReplacement(
	const FTransform& transform, TArray<FSplinePointData> points, bool keepCustomization ) const
{
	AKRBuildableSubsystem* const buildableSubsystem = AKRBuildableSubsystem::Get( GetWorld() );
	check( buildableSubsystem );

	AKRBuildableConveyorBelt* const Belt = CastChecked<AKRBuildableConveyorBelt>( buildableSubsystem->BeginSpawnBuildable( GetClass(), transform ) );
	Belt->bDeferBeginPlay = true;
	Belt->mSplineData = MoveTemp( points );
	Belt->mBuiltWithRecipe = mBuiltWithRecipe;
	Belt->SetBlueprintProxy( mBlueprintProxy );
	if( keepCustomization )
	{
		Belt->SetCustomizationData_Native( mCustomizationData, false );
	}
	if( mBlueprintDesigner )
	{
		Belt->SetInsideBlueprintDesigner( mBlueprintDesigner );
		mBlueprintDesigner->OnBuildableConstructedInsideDesigner( Belt );
	}
	Belt->FinishSpawning( transform );
	Belt->SetupConnections();
	return Belt;
}

TArray<AKRBuildableConveyorBelt*> AKRBuildableConveyorBelt::Split( AKRBuildableConveyorBelt* conveyor, float offset, bool connectNewConveyors )
{
	check( conveyor );
	const USplineComponent* const baseSplineComponent = conveyor->mSplineComponent;
	const TArray<FSplinePointData>& baseSplineData = conveyor->mSplineData;
	check( baseSplineComponent );
	check( baseSplineData.Num() == baseSplineComponent->GetNumberOfSplinePoints() );
	check( baseSplineData.Num() >= 2 );
	if( !( offset >= 0.f && offset <= conveyor->mLength ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildableConveyorBelt::Split, failed to split '%s'." ), *conveyor->GetName() );
		return {};
	}

	TArray<FSplinePointData> FirstPoints, SecondPoints;
	const float FirstLength = KRSplineShape::SplitPoints( *baseSplineComponent, baseSplineData, offset, FirstPoints, SecondPoints );
	const FVector SplitLocation = KRSplineShape::MoveToOrigin( SecondPoints );

	const FTransform& Transform = conveyor->GetActorTransform();
	AKRBuildableConveyorBelt* const First = conveyor->SpawnReplacement( Transform, MoveTemp( FirstPoints ), true );
	AKRBuildableConveyorBelt* const Second = conveyor->SpawnReplacement(
		FTransform( Transform.TransformPosition( SplitLocation ) ), MoveTemp( SecondPoints ), true );
	BeltReplacement::MoveOuterLinks( *conveyor, *conveyor, *First, *Second );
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
	check( conveyors.Num() >= 2 );
	check( !conveyors.Contains( nullptr ) );
	AKRBuildableConveyorBelt* const First = conveyors[ 0 ];
	for( int32 Index = 1; Index < conveyors.Num(); ++Index )
	{
		// A list that has gone round a closed loop names its first belt again.
		if( conveyors[ Index ] == First || !BeltReplacement::CanMerge( *conveyors[ Index - 1 ], *conveyors[ Index ] ) )
		{
			return nullptr;
		}
	}

	TArray<FSplinePointData> Points = KRSplineShape::JoinPoints( conveyors );
	KRSplineShape::Straighten( Points, false );
	AKRBuildableConveyorBelt* const Merged = First->SpawnReplacement( First->GetActorTransform(), MoveTemp( Points ), true );
	if( conveyors.ContainsByPredicate( [ First ]( const AKRBuildableConveyorBelt* each ) { return each->GetBlueprintProxy() != First->GetBlueprintProxy(); } ) )
	{
		Merged->SetBlueprintProxy( nullptr ); // What reaches beyond a placed blueprint does not fall with it.
	}
	BeltReplacement::MoveOuterLinks( *First, *conveyors.Last(), *Merged, *Merged );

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

	AKRBuildableConveyorBelt* const Resplined = conveyor->SpawnReplacement( conveyor->GetActorTransform(), newSplineData, false );
	BeltReplacement::Exchange( *conveyor, *Resplined );
	return Resplined;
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
	for( const bool IsDownstream : { false, true } )
	{
		const AKRBuildableConveyorBelt* Last = NewBelt;
		while( AKRBuildableConveyorBelt* const Hidden = BeltReplacement::FindHiddenBelt( IsDownstream ? *Last->GetConnection1() : *Last->GetConnection0() ) )
		{
			if( Hidden->GetSpeed() >= NewBelt->GetSpeed() )
			{
				break;
			}
			AKRBuildableConveyorBelt* const Faster = NewBelt->SpawnReplacement( Hidden->GetActorTransform(), Hidden->GetSplinePointData(), false );
			Faster->SetCustomizationData_Native( Hidden->mCustomizationData, false );
			Faster->SetBlueprintProxy( Hidden->GetBlueprintProxy() );
			BeltReplacement::Exchange( *Hidden, *Faster );
			Last = Faster;
		}
	}
}
