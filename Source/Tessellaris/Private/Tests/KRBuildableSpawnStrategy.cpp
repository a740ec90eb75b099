/*
 * Prepares buildables that tests put into the world, in one step before the spawn and one after
 * it. The base strategy applies the recipe and the build effect beforehand. Factories get their
 * potential, pause state and power afterwards, while generators and manufacturers are also
 * registered with the test manager if it has something to supply or consume for them. Splines are
 * routed beforehand, from two local transforms. Strategies for one kind of building cast to it and
 * leave other kinds as they are.
 */
#include "Tests/KRBuildableSpawnStrategy.h"

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"
#include "Inventory/KRInventoryComponent.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRPowerShardDescriptor.h"
#include "Tests/KRBuildableSpawnStrategy_Factory.h"
#include "Tests/KRBuildableSpawnStrategy_GeneratorFuel.h"
#include "Tests/KRBuildableSpawnStrategy_Manufacturer.h"
#include "Tests/KRBuildableSpawnStrategy_Spline.h"
#include "Tests/KRTestManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy_Factory )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy_GeneratorFuel )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy_Manufacturer )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy_Spline )

// Accepts everything unless a script overrides it. The native checks call this after their own
// type test.
bool UKRBuildableSpawnStrategy::K2_IsCompatibleWith_Implementation( AKRBuildable* buildable ) const { return true; }

void UKRBuildableSpawnStrategy::PreSpawnBuildable( AKRBuildable* buildable )
{
	if( mBuiltWithRecipe )
	{
		buildable->SetBuiltWithRecipe( mBuiltWithRecipe );
	}
	if( mPlayBuildEffect )
	{
		buildable->PlayBuildEffects( buildable );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Factory buildings

bool UKRBuildableSpawnStrategy_Factory::IsCompatibleWith( AKRBuildable* buildable ) const
{
	// The type is tested first, so a script can narrow the choice but can't let in a building of
	// another kind.
	return Cast<AKRBuildableFactory>( buildable ) && K2_IsCompatibleWith( buildable );
}

UKRPowerConnectionComponent* UKRBuildableSpawnStrategy_Factory::GetAutoSupplyPowerConnection( const AKRBuildable* buildable ) const
{
	const AKRTestManager* const Manager = AKRTestManager::Get( buildable );
	// Null is a valid answer, for which PostSpawnBuildable leaves the building unconnected.
	return Manager ? Manager->GetCheatPowerSourceConnection() : nullptr;
}

void UKRBuildableSpawnStrategy_Factory::PostSpawnBuildable( AKRBuildable* buildable )
{
	Super::PostSpawnBuildable( buildable );
	AKRBuildableFactory* const Factory = Cast<AKRBuildableFactory>( buildable );
	if( !Factory )
	{
		return;
	}
	SetPotential( *Factory );
	if( mPauseProduction )
	{
		Factory->SetIsProductionPaused( true );
	}
	// Only the first power connection found on the building is wired up. Each step yields null if
	// the one before it did, so the supply is looked up only when it can be used.
	UKRPowerConnectionComponent* const Connection = mAutoSupplyPower ? Factory->FindComponentByClass<UKRPowerConnectionComponent>() : nullptr;
	UKRPowerConnectionComponent* const Supply = Connection ? GetAutoSupplyPowerConnection( Factory ) : nullptr;
	if( Supply )
	{
		Connection->AddHiddenConnection( Supply );
	}
}

void UKRBuildableSpawnStrategy_Factory::SetPotential( AKRBuildableFactory& factory ) const
{
	// Without a shard class of the overclock type the override is dropped altogether, and the
	// factory keeps its current potential.
	if( FMath::IsNearlyEqual( factory.GetCurrentPotential(), mPotentialOverride ) || !mPotentialPowerShardClass
		|| UKRPowerShardDescriptor::GetPowerShardType( mPotentialPowerShardClass ) != EPowerShardType::PST_Overclock )
	{
		return;
	}
	const float BoostValue = UKRPowerShardDescriptor::GetBoostValue( mPotentialPowerShardClass );
	// A boost of zero would divide by zero further down. In that case, or without a shard
	// inventory, no shards are added but the potential is still requested.
	if( UKRInventoryComponent* const Shards = BoostValue > 0.f ? factory.GetPotentialInventory() : nullptr )
	{
		// This unlocks overclocking in the world's unlock subsystem, not just for this building,
		// and nothing here takes it back.
		if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( factory.GetWorld() ); Unlocks && !Unlocks->GetIsBuildingOverclockUnlocked() )
		{
			Unlocks->UnlockBuildOverclock();
		}
		// From a maximum of 1.0, an override of 2.5 with shards of 0.5 needs 1.5 / 0.5 = 3 shards,
		// and one of 2.3 needs 2.6, rounded up to 3. An override below the maximum gives zero or
		// less, so the loop adds nothing.
		const int32 NumNeeded = FMath::CeilToInt( ( mPotentialOverride - factory.GetMaxPotential() ) / BoostValue );
		// One shard goes into each slot, so the number of slots caps what can be added.
		for( int32 Slot = 0; Slot < FMath::Min( NumNeeded, Shards->GetSizeLinear() ); ++Slot )
		{
			Shards->AddStackToIndex( Slot, FInventoryStack( 1, mPotentialPowerShardClass ) );
		}
	}
	// Requested after the shards are in, since they are meant to make up what the maximum lacks.
	factory.SetPendingPotential( mPotentialOverride );
}

// ---------------------------------------------------------------------------------------------------------------------
// Generators and manufacturers

UKRPowerConnectionComponent* UKRBuildableSpawnStrategy_GeneratorFuel::GetAutoSupplyPowerConnection( const AKRBuildable* buildable ) const
{
	const AKRTestManager* const Manager = AKRTestManager::Get( buildable );
	// A generator is connected to the manager's power sink, where a factory gets its power source,
	// so that its output has somewhere to go.
	return Manager ? Manager->GetCheatPowerSinkConnection() : nullptr;
}

void UKRBuildableSpawnStrategy_GeneratorFuel::PostSpawnBuildable( AKRBuildable* buildable )
{
	Super::PostSpawnBuildable( buildable );
	AKRBuildableGeneratorFuel* const Generator = Cast<AKRBuildableGeneratorFuel>( buildable );
	AKRTestManager* const Manager = Generator ? AKRTestManager::Get( Generator ) : nullptr;
	// The generator is registered only if the manager would have work with it. The fuel is a
	// class, and leaving it empty means that no fuel is to be supplied.
	if( Manager && ( mAutoSaturatedFuel || mAutoSaturateSupplementalResource || mAutoConsumeOutputs ) )
	{
		FKRTestBuildableDescriptor_GeneratorFuel Descriptor;
		Descriptor.Buildable = Generator;
		Descriptor.FuelItemDescriptor = mAutoSaturatedFuel;
		Descriptor.AutoSaturateSupplementalResource = mAutoSaturateSupplementalResource;
		Descriptor.AutoConsumeOutputs = mAutoConsumeOutputs;
		Manager->RegisterTestGenerator( Descriptor );
	}
}

void UKRBuildableSpawnStrategy_Manufacturer::PostSpawnBuildable( AKRBuildable* buildable )
{
	Super::PostSpawnBuildable( buildable );
	AKRBuildableManufacturer* const Manufacturer = Cast<AKRBuildableManufacturer>( buildable );
	if( !Manufacturer )
	{
		return;
	}
	// The recipe is set before the manager learns of the building. Without one the manufacturer
	// keeps the recipe it has.
	if( mRecipe )
	{
		Manufacturer->SetRecipe( mRecipe );
	}
	AKRTestManager* const Manager = AKRTestManager::Get( Manufacturer );
	if( Manager && ( mAutoSaturateInputs || mAutoConsumeOutputs ) )
	{
		FKRTestBuildableDescriptor_Manufacturer Descriptor;
		Descriptor.Buildable = Manufacturer;
		Descriptor.AutoSaturateInputs = mAutoSaturateInputs;
		Descriptor.AutoConsumeOutputs = mAutoConsumeOutputs;
		Manager->RegisterTestManufacturer( Descriptor );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Splines

bool UKRBuildableSpawnStrategy_Spline::IsCompatibleWith( AKRBuildable* buildable ) const
{
	// Spline buildings are recognized by their interface, as belts, tracks and pipes are separate
	// classes.
	return Cast<IKRSplineBuildableInterface>( buildable ) && K2_IsCompatibleWith( buildable );
}

void UKRBuildableSpawnStrategy_Spline::PreSpawnBuildable( AKRBuildable* buildable )
{
	IKRSplineBuildableInterface* const Spline = Cast<IKRSplineBuildableInterface>( buildable );
	if( !Spline )
	{
		return;
	}
	// Auto has to be resolved here, because RouteSpline has no case for it and would return false.
	const EKRSplineBuildableRouteStrategy RouteStrategy = mSplineRouteStrategy == EKRSplineBuildableRouteStrategy::Auto
		? GetDefaultRouteStrategyForBuildable( buildable->GetClass() )
		: mSplineRouteStrategy;
	// The route is built in a local array, so a failed attempt leaves the building's own points
	// alone.
	TArray<FSplinePointData> Points;
	if( RouteSpline( Points, mLocalStartTransform.GetTranslation(), mLocalStartTransform.GetRotation().GetForwardVector(), mLocalEndTransform.GetTranslation(),
			mLocalEndTransform.GetRotation().GetForwardVector(), RouteStrategy, mSplineBendRadius ) )
	{
		*Spline->GetMutableSplinePointData() = MoveTemp( Points );
	}
}

bool UKRBuildableSpawnStrategy_Spline::RouteSpline( TArray<FSplinePointData>& out_splinePoints, const FVector& startPosition, const FVector& startNormal,
	const FVector& endPosition, const FVector& endNormal, EKRSplineBuildableRouteStrategy routeStrategy, float bendRadius )
{
	// How well both ends must follow the line between them for it to be the route.
	constexpr float StraightTolerance = 0.999f;
	// A bend radius of 100 gives tangents of length 210.
	constexpr float TangentLengthPerBendRadius = 2.1f;

	FSplineBuilder Builder( out_splinePoints );
	// The start is set once for both attempts below, which go on from it with the same builder.
	Builder.Start( startPosition, startNormal );
	switch( routeStrategy )
	{
	case EKRSplineBuildableRouteStrategy::StraightBend2D:
		// Each strategy tries a straight line first. Because of the short circuit, the curve is
		// built only if the line is refused, and the result is false if both fail.
		return FSplineUtils::BuildStraightSpline2D( Builder, endPosition, endNormal, StraightTolerance )
			|| FSplineUtils::BuildBendStraightBendSpline2D( Builder, bendRadius, bendRadius, endPosition, endNormal );
	case EKRSplineBuildableRouteStrategy::StraightBend3D:
		return FSplineUtils::BuildStraightSpline3D( Builder, endPosition, endNormal, StraightTolerance )
			|| FSplineUtils::BuildBendStraightBendSpline3D( Builder, bendRadius, bendRadius, endPosition, endNormal );
	case EKRSplineBuildableRouteStrategy::TangentBasedSpline3D:
		return FSplineUtils::BuildStraightSpline3D( Builder, endPosition, endNormal, StraightTolerance )
			|| FSplineUtils::BuildTangentBasedSpline3D( Builder, endPosition, endNormal, bendRadius * TangentLengthPerBendRadius );
	default: return false;
	}
}

EKRSplineBuildableRouteStrategy UKRBuildableSpawnStrategy_Spline::GetDefaultRouteStrategyForBuildable( TSubclassOf<AKRBuildable> buildableClass )
{
	const UClass* const Class = buildableClass;
	// Belts and tracks are tested first, then pipes. Any other class, and an empty one, ends up
	// with StraightBend3D.
	if( Class && ( Class->IsChildOf<AKRBuildableConveyorBelt>() || Class->IsChildOf<AKRBuildableRailroadTrack>() ) )
	{
		return EKRSplineBuildableRouteStrategy::StraightBend2D;
	}
	return Class && Class->IsChildOf<AKRBuildablePipeBase>() ? EKRSplineBuildableRouteStrategy::TangentBasedSpline3D
															 : EKRSplineBuildableRouteStrategy::StraightBend3D;
}
