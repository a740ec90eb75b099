/*
 * Spawns the building that takes the place of an old one along a spline, and decides whether two
 * neighbours may become one. Spawn copies what the old building carries while the new one is only
 * half spawned, and leaves the old one as it is. Its connections and deferred BeginPlay are up to
 * the callers.
 */
#include "Buildables/KRSplineReplacement.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRLogCategories.h"

AKRBuildable* KRSplineReplacement::Spawn( AKRBuildable& old, const FTransform& transform, FPoints points, bool keepCustomization )
{
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( old.GetWorld() );
	check( Subsystem );

	AKRBuildable* const Replacement = Subsystem->BeginSpawnBuildable( old.GetClass(), transform );
	// Holds BeginPlay back beyond FinishSpawning, so that the caller can still set up connections
	// and links.
	Replacement->bDeferBeginPlay = true;
	*CastChecked<IKRSplineBuildableInterface>( Replacement )->GetMutableSplinePointData() = MoveTemp( points );
	Replacement->SetBuiltWithRecipe( old.GetBuiltWithRecipe() );
	Replacement->SetBlueprintProxy( old.GetBlueprintProxy() );
	if( keepCustomization )
	{
		Replacement->SetCustomizationData_Native( old.GetCustomizationData_Native(), false );
	}
	// The designer has to be told as well, since it keeps its own account of what is built inside
	// it.
	if( AKRBuildableBlueprintDesigner* const Designer = old.GetBlueprintDesigner() )
	{
		Replacement->SetInsideBlueprintDesigner( Designer );
		Designer->OnBuildableConstructedInsideDesigner( Replacement );
	}
	// Finishing comes last because it completes the construction, which must find the points,
	// recipe and customization in place.
	Replacement->FinishSpawning( transform );
	return Replacement;
}

bool KRSplineReplacement::CanMerge( const AKRBuildable& earlier, const AKRBuildable& later, bool areLinked, const TCHAR* operation )
{
	if( !areLinked )
	{
		UE_LOG( LogHologram, Warning, TEXT( "%s, failed to merge, '%s' and '%s' are not connected." ), operation, *earlier.GetName(), *later.GetName() );
	}
	else if( earlier.GetClass() != later.GetClass() )
	{
		UE_LOG(
			LogHologram, Warning, TEXT( "%s, failed to merge, '%s' and '%s' are not of the same class." ), operation, *earlier.GetName(), *later.GetName() );
	}
	else if( earlier.IsAboutToBeDismantled() || later.IsAboutToBeDismantled() )
	{
		// Players often dismantle them with the attachment between them.
		UE_LOG( LogHologram, Log, TEXT( "%s, failed to merge, '%s' or '%s' is about to be dismantled." ), operation, *earlier.GetName(), *later.GetName() );
	}
	else
	{
		return true;
	}
	return false;
}
