#include "Buildables/KRBuildableConveyorBelt.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRSplineUtils.h"
#include "KRLogCategories.h"

namespace BeltReplacement
{
	using FPoints = TArray<FSplinePointData>;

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

	/** Divides the points of a belt at an offset. Both lists have the split point, and stay in the space of the belt. */
	static void SplitPoints( const USplineComponent& spline, const FPoints& points, float offset, FPoints& out_first, FPoints& out_second )
	{
		constexpr float AbsorbDistance = 10.f;
		FSplinePointData SplitPoint( spline.GetLocationAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ),
			spline.GetTangentAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ) );

		for( int32 Index = 0; Index < points.Num(); ++Index )
		{
			const float Distance = spline.GetDistanceAlongSplineAtSplinePoint( Index );
			const bool IsInner = Index > 0 && Index < points.Num() - 1;
			if( IsInner && FMath::Abs( Distance - offset ) <= AbsorbDistance )
			{
				SplitPoint.ArriveTangent = points[ Index ].ArriveTangent;
				SplitPoint.LeaveTangent = points[ Index ].LeaveTangent;
			}
			else
			{
				( Distance < offset ? out_first : out_second ).Add( points[ Index ] );
			}
		}
		out_first.Add( SplitPoint );
		out_second.Insert( SplitPoint, 0 );

		const float Ratio = FSplineUtils::CalcTangentRatioAtSplit( &spline, offset );
		out_first.Last().ArriveTangent *= Ratio;
		out_second[ 0 ].LeaveTangent *= 1.f - Ratio;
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
			UE_LOG( LogHologram, Warning, TEXT( "AKRBuildableConveyorBelt::Merge, failed to merge, '%s' or '%s' is about to be dismantled." ),
				*upstream.GetName(), *downstream.GetName() );
			return false;
		}
		return true;
	}

	/** Returns the points of all belts in the space of the first one, without the two points at each junction. */
	static FPoints JoinPoints( const TArray<AKRBuildableConveyorBelt*>& belts )
	{
		FPoints Joined;
		for( const AKRBuildableConveyorBelt* const Belt : belts )
		{
			if( !Joined.IsEmpty() )
			{
				Joined.Pop();
			}
			const FVector Shift = Belt->GetActorLocation() - belts[ 0 ]->GetActorLocation();
			const FPoints& Points = Belt->GetSplinePointData();
			for( int32 Index = Joined.IsEmpty() ? 0 : 1; Index < Points.Num(); ++Index )
			{
				Joined.Add_GetRef( Points[ Index ] ).Location += Shift;
			}
		}
		return Joined;
	}

	/** Removes each point that lies between two straight segments. */
	static void Straighten( FPoints& points )
	{
		const auto IsStraight = []( const FSplinePointData& later, const FSplinePointData& earlier ) {
			return USplineComponent::IsSegmentStraight(
				later.Location, later.LeaveTangent.GetSafeNormal(), earlier.Location, earlier.ArriveTangent.GetSafeNormal() );
		};
		for( int32 Index = points.Num() - 1; Index >= 2; --Index )
		{
			FSplinePointData& End = points[ Index ];
			FSplinePointData& Start = points[ Index - 2 ];
			if( IsStraight( End, points[ Index - 1 ] ) && IsStraight( points[ Index - 1 ], Start ) )
			{
				const float Magnitude = FSplineUtils::CalcStraightTangentMagnitude( End.Location, Start.Location, 1.f );
				End.ArriveTangent = End.ArriveTangent.GetSafeNormal() * Magnitude;
				Start.LeaveTangent = Start.LeaveTangent.GetSafeNormal() * Magnitude;
				points.RemoveAt( Index - 1 );
			}
		}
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
	BeltReplacement::SplitPoints( *baseSplineComponent, baseSplineData, offset, FirstPoints, SecondPoints );
	const FVector SplitLocation = SecondPoints[ 0 ].Location;
	for( FSplinePointData& Point : SecondPoints )
	{
		Point.Location -= SplitLocation;
	}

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
		const bool IsOnFirst = Item.Offset < offset;
		( IsOnFirst ? First : Second )->mItems.Items.Emplace( MoveTemp( Item.Item ), IsOnFirst ? Item.Offset : Item.Offset - offset );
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

	TArray<FSplinePointData> Points = BeltReplacement::JoinPoints( conveyors );
	BeltReplacement::Straighten( Points );
	AKRBuildableConveyorBelt* const Merged = First->SpawnReplacement( First->GetActorTransform(), MoveTemp( Points ), true );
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
	BeltReplacement::MoveOuterLinks( *conveyor, *conveyor, *Resplined, *Resplined );
	Resplined->AddItems( conveyor->TakeItems() );

	Resplined->DeferredBeginPlay();
	IKRDismantleInterface::Execute_Dismantle( conveyor );
	return Resplined;
}

void AKRBuildableConveyorBelt::Upgrade_Implementation( AActor* newActor )
{
	Super::Upgrade_Implementation( newActor );
	if( AKRBuildableConveyorBelt* const NewBelt = Cast<AKRBuildableConveyorBelt>( newActor ) )
	{
		NewBelt->AddItems( TakeItems() );
	}
}
