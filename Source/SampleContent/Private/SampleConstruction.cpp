/*
 * Builds the single buildings, belts, lifts, pipelines and wires of a sample factory. Build does
 * the spawning for all of them: it begins the spawn, lets the caller configure the unfinished
 * building through a callback, then finishes it. Belts and pipelines first get a route from
 * PlanRoute, cut into pieces, and each piece is linked to the one before it.
 */
#include "SampleConstruction.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableWire.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildingDescriptor.h"
#include "RoundedRoute.h"

namespace
{
	constexpr double MaxRoutePieceLength = 5000.0;

	/** Returns the pieces of a curve that leaves one port and enters the other, each along the direction in which it faces. */
	TArray<FRoutePiece> PlanRoute( const USceneComponent& from, const USceneComponent& to )
	{
		const FVector Start = from.GetComponentLocation();
		const FVector End = to.GetComponentLocation();
		const double Distance = FVector::Dist( Start, End );
		// Tangents as long as the distance between the ports give the curve its bend. The arriving
		// one is reversed, as the port faces out while the curve goes in.
		const FVector Leave = from.GetForwardVector() * Distance;
		const FVector Arrive = -to.GetForwardVector() * Distance;
		// A distance of 12000 gives 3 pieces, and ports in the same place still give 1.
		const int32 NumPieces = FMath::Max( FMath::CeilToInt32( Distance / MaxRoutePieceLength ), 1 );

		const auto LocationAt = [ & ]( int32 joint ) { return FMath::CubicInterp( Start, Leave, End, Arrive, double( joint ) / NumPieces ); };
		// Each piece runs its own parameter from 0 to 1 over a share of the whole curve, so the
		// derivative is divided by the number of pieces. Neighbouring pieces share the tangent at
		// their joint, which leaves no kink.
		const auto TangentAt = [ & ]( int32 joint )
		{ return FMath::CubicInterpDerivative( Start, Leave, End, Arrive, double( joint ) / NumPieces ) / NumPieces; };

		TArray<FRoutePiece> Pieces;
		for( int32 Index = 0; Index < NumPieces; ++Index )
		{
			const FSplinePointData First( FVector::ZeroVector, TangentAt( Index ) );
			const FSplinePointData Last( LocationAt( Index + 1 ) - LocationAt( Index ), TangentAt( Index + 1 ) );
			Pieces.Add( { LocationAt( Index ), { First, Last } } );
		}
		return Pieces;
	}

	/** Builds a conveyor and links it before it begins play, so that it joins the run of its neighbours. The input may be null. */
	template<class TConveyor>
	TConveyor& BuildConveyor( TSubclassOf<UKRRecipe> recipe, const FTransform& transform, UKRFactoryConnectionComponent& output,
		UKRFactoryConnectionComponent* input, TFunctionRef<void( TConveyor& )> setShape )
	{
		AKRBuildable& Building = SampleConstruction::Build( *output.GetWorld(), recipe, transform,
			[ &setShape ]( AKRBuildable& unfinished )
			{
				setShape( *CastChecked<TConveyor>( &unfinished ) );
				// Must be set before Build finishes the spawn, or the conveyor would begin play
				// without its links.
				unfinished.bDeferBeginPlay = true;
			} );
		TConveyor& Conveyor = *CastChecked<TConveyor>( &Building );
		Conveyor.SetupConnections();
		// Connection 0 is the receiving end, so it takes the neighbour's output.
		Conveyor.GetConnection0()->SetConnection( &output );
		if( input )
		{
			Conveyor.GetConnection1()->SetConnection( input );
		}
		Conveyor.DeferredBeginPlay();
		return Conveyor;
	}
}

// Returns null without a recipe or when its product is no building, so callers can test a plan
// before they build.
TSubclassOf<AKRBuildable> SampleConstruction::GetBuildableClass( TSubclassOf<UKRRecipe> recipe )
{
	const TSubclassOf<UKRBuildingDescriptor> Descriptor = recipe ? UKRRecipe::GetDescriptorForRecipe( recipe ).Get() : nullptr;
	return Descriptor ? UKRBuildingDescriptor::GetBuildableClass( Descriptor ) : nullptr;
}

AKRBuildable& SampleConstruction::Build(
	UWorld& world, TSubclassOf<UKRRecipe> recipe, const FTransform& transform, TFunctionRef<void( AKRBuildable& )> configure )
{
	// The recipe must make a building, which GetBuildableClass can tell beforehand.
	AKRBuildable& Building = *AKRBuildableSubsystem::Get( &world )->BeginSpawnBuildable( GetBuildableClass( recipe ), transform );
	Building.SetBuiltWithRecipe( recipe );
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( &world );
	// The location alone decides whether the building belongs to a blueprint designer.
	if( AKRBuildableBlueprintDesigner* const Designer = Blueprints ? Blueprints->IsLocationInsideABlueprintDesigner( transform.GetLocation() ) : nullptr )
	{
		Building.SetInsideBlueprintDesigner( Designer );
		Designer->OnBuildableConstructedInsideDesigner( &Building );
	}
	configure( Building );
	Building.FinishSpawning( transform );
	return Building;
}

void SampleConstruction::BuildBelt( TSubclassOf<UKRRecipe> recipe, UKRFactoryConnectionComponent& output, UKRFactoryConnectionComponent& input )
{
	const TArray<FRoutePiece> Pieces = PlanRoute( output, input );
	UKRFactoryConnectionComponent* Source = &output;
	for( const FRoutePiece& Piece : Pieces )
	{
		const auto SetShape = [ &Piece ]( AKRBuildableConveyorBelt& belt ) { *belt.GetMutableSplinePointData() = Piece.Points; };
		// Compares addresses to find the last piece, which alone is linked to the input. The loop
		// must go over references for this.
		UKRFactoryConnectionComponent* const Target = &Piece == &Pieces.Last() ? &input : nullptr;
		// The far end of this belt feeds the next one.
		Source = BuildConveyor<AKRBuildableConveyorBelt>( recipe, FTransform( Piece.Location ), *Source, Target, SetShape ).GetConnection1();
	}
}

void SampleConstruction::BuildLift( TSubclassOf<UKRRecipe> recipe, UKRFactoryConnectionComponent& output, UKRFactoryConnectionComponent& input )
{
	// The lift stands at the output and faces against it, and its top is stored relative to the
	// bottom. With level ports at heights 100 and 900, the top lies 800 above.
	const FTransform Bottom( ( -output.GetForwardVector() ).Rotation(), output.GetComponentLocation() );
	const FTransform Top( ( -input.GetForwardVector() ).Rotation(), input.GetComponentLocation() );
	BuildConveyor<AKRBuildableConveyorLift>(
		recipe, Bottom, output, &input, [ & ]( AKRBuildableConveyorLift& lift ) { lift.SetTopTransform( Top.GetRelativeTransform( Bottom ) ); } );
}

void SampleConstruction::BuildPipeline( TSubclassOf<UKRRecipe> recipe, UKRPipeConnectionComponent& first, UKRPipeConnectionComponent& second )
{
	const TArray<FRoutePiece> Pieces = PlanRoute( first, second );
	UKRPipeConnectionComponentBase* Before = &first;
	for( const FRoutePiece& Piece : Pieces )
	{
		Build( *first.GetWorld(), recipe, FTransform( Piece.Location ),
			[ & ]( AKRBuildable& unfinished )
			{
				AKRBuildablePipeline& Pipeline = *CastChecked<AKRBuildablePipeline>( &unfinished );
				*Pipeline.GetMutableSplinePointData() = Piece.Points;
				// Unlike a conveyor, a pipeline is linked inside the callback, before its spawning
				// finishes, so its start is not deferred.
				Pipeline.GetConnection0()->SetConnection( Before );
				if( &Piece == &Pieces.Last() )
				{
					Pipeline.GetConnection1()->SetConnection( &second );
				}
				// The next piece starts from this end. Before is captured by reference, so the
				// value lasts beyond the callback.
				Before = Pipeline.GetConnection1();
			} );
	}
}

void SampleConstruction::BuildWire( TSubclassOf<UKRRecipe> recipe, UKRCircuitConnectionComponent& first, UKRCircuitConnectionComponent& second )
{
	// The midpoint becomes the wire's location, which also decides in Build whether it belongs to
	// a blueprint designer.
	const FVector Middle = ( first.GetComponentLocation() + second.GetComponentLocation() ) / 2.0;
	Build(
		*first.GetWorld(), recipe, FTransform( Middle ), [ & ]( AKRBuildable& wire ) { CastChecked<AKRBuildableWire>( &wire )->Connect( &first, &second ); } );
}
