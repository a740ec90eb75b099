/*
 * Helpers with which gameplay tests place buildings, blueprints and grids of either, join their
 * connections and measure their size. The grid functions first measure one item, then call the
 * matching single spawn function for each cell. Spawn strategies are applied around the spawn,
 * once before the actor is finished and once after, and what is spawned is handed to the active
 * gameplay test if there is one. SpawnSplineBuildable builds on the same path: a strategy carries
 * the two end points, and the new building's ends are then connected.
 */
#include "Tests/KRTestBlueprintFunctionLibrary.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Components/PrimitiveComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Tests/KRBuildableSpawnStrategy_Spline.h"
#include "Tests/KRGameplayTest.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTestBlueprintFunctionLibrary )

namespace
{
	// The first compatible strategy wins, so the order of the list matters. Null entries are
	// skipped, and null is returned if none fits, which the two functions below accept as nothing
	// to do.
	UKRBuildableSpawnStrategy* FindCompatibleStrategy( const TArray<UKRBuildableSpawnStrategy*>& strategies, AKRBuildable* buildable )
	{
		UKRBuildableSpawnStrategy* const* const Found = strategies.FindByPredicate(
			[ buildable ]( const UKRBuildableSpawnStrategy* strategy ) { return strategy && strategy->IsCompatibleWith( buildable ); } );
		return Found ? *Found : nullptr;
	}

	// The native hook runs before its K2_ counterpart, so the latter sees what the former has set
	// up. PostSpawnWithStrategy keeps the same order.
	void PreSpawnWithStrategy( UKRBuildableSpawnStrategy* strategy, AKRBuildable* buildable )
	{
		if( strategy )
		{
			strategy->PreSpawnBuildable( buildable );
			strategy->K2_PreSpawnBuildable( buildable );
		}
	}

	void PostSpawnWithStrategy( UKRBuildableSpawnStrategy* strategy, AKRBuildable* buildable )
	{
		if( strategy )
		{
			strategy->PostSpawnBuildable( buildable );
			strategy->K2_PostSpawnBuildable( buildable );
		}
	}

	void GiveToActiveTest( AKRBuildable* buildable )
	{
		if( UKRGameplayTest::ActiveGameplayTest )
		{
			UKRGameplayTest::ActiveGameplayTest->AddTestActor( buildable );
		}
	}

	/** Calls spawn with the transform of each cell, column by column. A negative spacing stands for half a cell. */
	void ForEachGridCell( const FTransform& transform, const FVector2D& cell, int32 gridSizeX, int32 gridSizeY, float spacingX, float spacingY,
		TFunctionRef<void( const FTransform& )> spawn )
	{
		// Both spacings must be given: if only one of them is negative, the other is ignored too
		// and both axes get half a cell.
		const bool HasSpacing = spacingX >= 0.f && spacingY >= 0.f;
		const FVector2D Spacing = HasSpacing ? FVector2D( spacingX, spacingY ) : cell / 2.0;
		// Distance between the transforms of neighbours: with a cell of 800 and no spacing given,
		// the spacing is 400 and the step 1200.
		const FVector2D Step = cell + Spacing;
		const FVector2D Start( -( gridSizeX * cell.X + ( gridSizeX - 1 ) * Spacing.X ) / 2.0, -( gridSizeY * cell.Y + ( gridSizeY - 1 ) * Spacing.Y ) / 2.0 );
		for( int32 X = 0; X < gridSizeX; ++X )
		{
			for( int32 Y = 0; Y < gridSizeY; ++Y )
			{
				const FVector Offset( Start.X + X * Step.X, Start.Y + Y * Step.Y, 0.0 );
				FTransform Cell = transform;
				// The offset turns with the rotation of the grid but is not scaled, so the
				// distances hold whatever the scale of the transform. Rotation and scale of the
				// cell itself stay those of the grid.
				Cell.AddToTranslation( transform.GetRotation().RotateVector( Offset ) );
				spawn( Cell );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Buildings and blueprints

AKRBuildable* UKRTestBlueprintFunctionLibrary::SpawnBuildableFromClass(
	TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform, UObject* worldContext, UKRBuildableSpawnStrategy* spawnStrategy )
{
	UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	AKRBuildableSubsystem* const Buildables = World ? AKRBuildableSubsystem::Get( World ) : nullptr;
	// An abstract class cannot be instantiated, so it is turned down here before the check below
	// could stop the program.
	if( !Buildables || !buildableClass || buildableClass->HasAnyClassFlags( CLASS_Abstract ) )
	{
		return nullptr;
	}

	AKRBuildable* const Buildable = Buildables->BeginSpawnBuildable( buildableClass, transform );
	check( Buildable );
	// This has to be set before FinishSpawning; the begin of play is then triggered by the
	// explicit call that follows it.
	Buildable->bDeferBeginPlay = true;
	// The strategy comes before FinishSpawning so that its settings are in place when construction
	// completes.
	PreSpawnWithStrategy( spawnStrategy, Buildable );
	Buildable->FinishSpawning( transform );
	Buildable->DeferredBeginPlay();
	GiveToActiveTest( Buildable );
	// A building may have become a lightweight while it was starting, and then its actor is gone.
	// Null therefore does not prove that nothing was built.
	if( !IsValid( Buildable ) )
	{
		return nullptr;
	}
	PostSpawnWithStrategy( spawnStrategy, Buildable );
	return Buildable;
}

bool UKRTestBlueprintFunctionLibrary::SpawnBlueprintFromDescriptor( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform,
	UObject* worldContext, const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, TArray<AKRBuildable*>& out_buildables )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( worldContext );
	if( !Blueprints || !blueprintDescriptor )
	{
		return false;
	}
	// The list of strategies is captured by reference, so this callback is valid only during this
	// call.
	const auto PreSpawn = [ &spawnStrategies ]( AKRBuildable* buildable )
	{ PreSpawnWithStrategy( FindCompatibleStrategy( spawnStrategies, buildable ), buildable ); };
	TArray<AKRBuildable*> Buildables;
	Blueprints->LoadStoredBlueprint( blueprintDescriptor, transform, Buildables, false, nullptr, nullptr, PreSpawn );
	for( AKRBuildable* const Buildable : Buildables )
	{
		GiveToActiveTest( Buildable );
		// The actor of a building that has become a lightweight is gone.
		if( IsValid( Buildable ) )
		{
			PostSpawnWithStrategy( FindCompatibleStrategy( spawnStrategies, Buildable ), Buildable );
			out_buildables.Add( Buildable );
		}
	}
	// This looks at all loaded buildings, so the result is true even if they all became
	// lightweights and nothing was added to out_buildables.
	return !Buildables.IsEmpty();
}

bool UKRTestBlueprintFunctionLibrary::SpawnUniformGridOfBuildables( TSubclassOf<AKRBuildable> buildableClass, const FTransform& transform, int32 gridSizeX,
	int32 gridSizeY, UObject* worldContext, TArray<AKRBuildable*>& out_buildables, UKRBuildableSpawnStrategy* spawnStrategy, float spacingX, float spacingY )
{
	// The bounds are half sizes, so the largest one is doubled, and height counts as well: extents
	// of 400, 200 and 500 make square cells of 1000. A class without colliding components gives a
	// cell of 0, and then only an explicit spacing keeps the buildings apart.
	const double Cell = 2.0 * EstimateBuildableBounds( transform, buildableClass ).GetMax();
	ForEachGridCell( transform, FVector2D( Cell, Cell ), gridSizeX, gridSizeY, spacingX, spacingY,
		[ & ]( const FTransform& cell )
		{
			if( AKRBuildable* const Buildable = SpawnBuildableFromClass( buildableClass, cell, worldContext, spawnStrategy ) )
			{
				out_buildables.Add( Buildable );
			}
		} );
	// Buildings are appended, so the array should come in empty if the result is to speak of this
	// grid alone.
	return !out_buildables.IsEmpty();
}

bool UKRTestBlueprintFunctionLibrary::SpawnUniformGridOfBlueprints( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform, int32 gridSizeX,
	int32 gridSizeY, UObject* worldContext, TArray<AKRBuildable*>& out_buildables, const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, float spacingX,
	float spacingY )
{
	// Measured once for the whole grid. Unlike the cells for single buildings, these may be
	// oblong, since width and depth are taken separately and height is left out.
	const FVector Bounds = DetermineBlueprintBounds( transform, blueprintDescriptor, worldContext );
	ForEachGridCell( transform, 2.0 * FVector2D( Bounds.X, Bounds.Y ), gridSizeX, gridSizeY, spacingX, spacingY,
		[ & ]( const FTransform& cell ) { SpawnBlueprintFromDescriptor( blueprintDescriptor, cell, worldContext, spawnStrategies, out_buildables ); } );
	return !out_buildables.IsEmpty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Connections

void UKRTestBlueprintFunctionLibrary::MakeConnectionBetweenComponents( UKRConnectionComponent* connection0, UKRConnectionComponent* connection1 )
{
	// The type of connection0 selects the branch. A connection1 that is null or of another type is
	// ignored without a message; only an unsupported connection0 is logged, and a null one does
	// nothing.
	if( UKRFactoryConnectionComponent* const Port = Cast<UKRFactoryConnectionComponent>( connection0 ) )
	{
		UKRFactoryConnectionComponent* const Other = Cast<UKRFactoryConnectionComponent>( connection1 );
		if( Other && Port->GetConnection() != Other )
		{
			// Both ends give up their old partners first, as either may still be connected
			// elsewhere. A pair that is already joined never gets here and is left as it is.
			Port->ClearConnection();
			Other->ClearConnection();
			Port->SetConnection( Other );
		}
	}
	else if( UKRPipeConnectionComponentBase* const Pipe = Cast<UKRPipeConnectionComponentBase>( connection0 ) )
	{
		UKRPipeConnectionComponentBase* const Other = Cast<UKRPipeConnectionComponentBase>( connection1 );
		// The shared base class alone is not enough: either both ends are a
		// UKRPipeConnectionComponent or neither is.
		const bool IsSameKind = Other && Pipe->IsA<UKRPipeConnectionComponent>() == Other->IsA<UKRPipeConnectionComponent>();
		if( IsSameKind && Pipe->GetConnection() != Other )
		{
			Pipe->ClearConnection();
			Other->ClearConnection();
			Pipe->SetConnection( Other );
		}
	}
	else if( UKRRailroadTrackConnectionComponent* const Track = Cast<UKRRailroadTrackConnectionComponent>( connection0 ) )
	{
		if( UKRRailroadTrackConnectionComponent* const Other = Cast<UKRRailroadTrackConnectionComponent>( connection1 ) )
		{
			// Tracks and circuits add a connection to those that exist, where the branches above
			// replace the old one.
			Track->AddConnection( Other );
		}
	}
	else if( UKRCircuitConnectionComponent* const Circuit = Cast<UKRCircuitConnectionComponent>( connection0 ) )
	{
		if( UKRCircuitConnectionComponent* const Other = Cast<UKRCircuitConnectionComponent>( connection1 ) )
		{
			Circuit->AddHiddenConnection( Other );
		}
	}
	else if( connection0 )
	{
		UE_LOG( LogGame, Error, TEXT( "Called KRTestBlueprintFunctionLibrary::MakeConnectionBetween with unsupported connection type '%s'" ),
			*connection0->GetClass()->GetPathName() );
	}
}

AKRBuildable* UKRTestBlueprintFunctionLibrary::SpawnSplineBuildable( TSubclassOf<AKRBuildable> buildableClass, UKRConnectionComponent* fromConnection,
	UKRConnectionComponent* toConnection, UKRBuildableSpawnStrategy_Spline* customSplineStrategy )
{
	if( !fromConnection || !toConnection || !buildableClass || !buildableClass->ImplementsInterface( UKRSplineBuildableInterface::StaticClass() ) )
	{
		return nullptr;
	}
	check( fromConnection->GetWorld() == toConnection->GetWorld() );

	// A strategy passed in by the caller is changed: its start and end transforms are overwritten
	// below.
	UKRBuildableSpawnStrategy_Spline* const Strategy = customSplineStrategy ? customSplineStrategy
																			: NewObject<UKRBuildableSpawnStrategy_Spline>( GetTransientPackage() );
	// Only the location is taken, so the building stands unrotated at the first connection and the
	// rotations of the ends remain in the local transforms. With connections at (100, 0, 0) and
	// (500, 300, 0), the local start is (0, 0, 0) and the local end (400, 300, 0).
	const FTransform Origin( fromConnection->GetComponentLocation() );
	Strategy->mLocalStartTransform = fromConnection->GetComponentTransform().GetRelativeTransform( Origin );
	Strategy->mLocalEndTransform = toConnection->GetComponentTransform().GetRelativeTransform( Origin );

	AKRBuildable* const Buildable = SpawnBuildableFromClass( buildableClass, Origin, fromConnection, Strategy );
	// The cast of a null building is null too, so a failed spawn skips the connecting and returns
	// null.
	if( const IKRSplineBuildableInterface* const Spline = Cast<IKRSplineBuildableInterface>( Buildable ) )
	{
		MakeConnectionBetweenComponents( Spline->GetSplineConnection0(), fromConnection );
		MakeConnectionBetweenComponents( Spline->GetSplineConnection1(), toConnection );
	}
	return Buildable;
}

// ---------------------------------------------------------------------------------------------------------------------
// Bounds

/** Returns where a component template would stand if its actor stood at the root transform. */
static FTransform ResolveComponentTransform(
	const USceneComponent& component, const FTransform& root, const TMap<USceneComponent*, FKRComponentParentAttachmentInfo>& attachments )
{
	FTransform Transform = component.GetRelativeTransform();
	const FKRComponentParentAttachmentInfo* Attachment = attachments.Find( const_cast<USceneComponent*>( &component ) );
	// Climbs from parent to parent through the map. No chain without a loop can be longer than the
	// map, so the depth limit ends the climb even if the attachments form a circle.
	for( int32 Depth = 0; Attachment && Attachment->ParentComponent && Depth < attachments.Num(); ++Depth )
	{
		const USceneComponent& Parent = *Attachment->ParentComponent;
		// In a product of transforms the left one applies first: component, then socket, then
		// parent. A component 50 above a socket that is 20 above a parent at height 100 ends up at
		// 170.
		Transform = Transform * Parent.GetSocketTransform( Attachment->AttachToSocketName, RTS_Component ) * Parent.GetRelativeTransform();
		Attachment = attachments.Find( const_cast<USceneComponent*>( &Parent ) );
	}
	return Transform * root;
}

FVector UKRTestBlueprintFunctionLibrary::EstimateBuildableBounds( const FTransform& originTransform, TSubclassOf<AKRBuildable> buildableClass )
{
	TArray<UActorComponent*> Components;
	TMap<USceneComponent*, FKRComponentParentAttachmentInfo> Attachments;
	UKRBlueprintFunctionLibrary::GetAllComponentsInClass( buildableClass, UPrimitiveComponent::StaticClass(), Components, Attachments );
	// The decorator class is read from the default object, which a null class does not have.
	if( buildableClass )
	{
		UKRBlueprintFunctionLibrary::GetAllComponentsInClass(
			buildableClass.GetDefaultObject()->mDecoratorClass, UPrimitiveComponent::StaticClass(), Components, Attachments );
	}

	FBox Bounds( ForceInit );
	for( const UActorComponent* const Component : Components )
	{
		const UPrimitiveComponent& Primitive = *CastChecked<UPrimitiveComponent>( Component );
		// Components without collision do not count towards the size.
		if( Primitive.GetCollisionEnabled() != ECollisionEnabled::NoCollision )
		{
			Bounds += Primitive.CalcBounds( ResolveComponentTransform( Primitive, originTransform, Attachments ) ).GetBox();
		}
	}
	// Half sizes, which the grid functions double. A box to which nothing was added has no usable
	// extent, so zero stands for nothing found.
	return Bounds.IsValid ? Bounds.GetExtent() : FVector::ZeroVector;
}

FVector UKRTestBlueprintFunctionLibrary::DetermineBlueprintBounds(
	const FTransform& originTransform, UKRBlueprintDescriptor* blueprintDescriptor, UObject* worldContext )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( worldContext );
	if( !Blueprints || !blueprintDescriptor )
	{
		return FVector::ZeroVector;
	}
	TArray<AKRBuildable*> Buildables;
	Blueprints->LoadStoredBlueprint( blueprintDescriptor, originTransform, Buildables, true );
	FBox Bounds( ForceInit );
	// The buildings are read from the blueprint world, not from the array that the load was given.
	for( AKRBuildable* const Buildable : Blueprints->GetBlueprintWorldBuildables() )
	{
		// Creates the decorator's components first, so that the box below can include them.
		Buildable->CreateDecoratorSignificantComponents( nullptr );
		const FBox Box = Buildable->GetComponentsBoundingBox();
		if( Box.IsValid )
		{
			Bounds += Box;
		}
	}
	return Bounds.IsValid ? Bounds.GetExtent() : FVector::ZeroVector;
}
