/*
 * Cuts a pipeline in two, or joins several into one, by spawning replacements and dismantling the
 * originals. Both ways keep the same order: spawn, move the connections of the outer ends, let the
 * new pipes begin play, and dismantle the old ones last, because their data is needed until then.
 */
#include "Buildables/KRBuildablePipeline.h"

#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRSplineReplacement.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"

TArray<AKRBuildablePipeline*> AKRBuildablePipeline::Split( AKRBuildablePipeline* pipeline, float offset, bool connectNewPipelines, AActor* instigator )
{
	check( pipeline );
	// The offset must lie strictly inside the pipe: for a length of 800, both 0 and 800 are
	// refused. The negated form also catches NaN, which fails every comparison.
	if( !( offset > 0.f && offset < pipeline->mLength ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildablePipeline::Split, failed to split '%s'." ), *pipeline->GetName() );
		return {};
	}

	const auto [ First, Second, FirstLength ] = KRSplineReplacement::SpawnHalves( *pipeline, offset );
	MoveOuterEnds( *pipeline, *pipeline, *First, *Second, TEXT( "AKRBuildablePipeline::Split" ) );
	if( connectNewPipelines )
	{
		First->mConnection1->SetConnection( Second->mConnection0 );
	}
	for( AKRBuildablePipeline* const Piece : { First, Second } )
	{
		// The old pipe and its flow indicator still stand in the same place at this point, so the
		// new pieces are told to ignore them.
		Piece->mIgnoreActorsForIndicator = { pipeline, pipeline->GetFlowIndicator() };
		Piece->DeferredBeginPlay();
	}
	pipeline->DismantleWithChildren();
	return { First, Second };
}

AKRBuildablePipeline* AKRBuildablePipeline::Merge( TArray<AKRBuildablePipeline*> pipelines, AActor* instigator )
{
	AKRBuildablePipeline* const Merged = KRSplineReplacement::SpawnMerged( pipelines, TEXT( "AKRBuildablePipeline::Merge" ) );
	if( !Merged )
	{
		return nullptr;
	}
	MoveOuterEnds( *pipelines[ 0 ], *pipelines.Last(), *Merged, *Merged, TEXT( "AKRBuildablePipeline::Merge" ) );

	Merged->mIgnoreActorsForIndicator.Add( instigator );
	for( AKRBuildablePipeline* const Pipeline : pipelines )
	{
		Merged->mIgnoreActorsForIndicator.Append( { Pipeline, Pipeline->GetFlowIndicator() } );
		// The fluid is moved, not copied: contents of 30 and 20 add 50 to the merged pipe, and the
		// old pipes are emptied so that the same fluid never counts twice.
		Merged->mFluidBox.Content += Pipeline->mFluidBox.Content;
		Pipeline->mFluidBox.Content = 0.f;
	}
	Merged->DeferredBeginPlay();

	// Without a pipe as neighbour the merged pipeline starts a new network, and its fluid would lose its type.
	const AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( *Merged );
	AKRPipeNetwork* const Network = Subsystem ? Subsystem->FindPipeNetwork( Merged->GetIntegrantNetworkID() ) : nullptr;
	if( Network && !Network->ShouldRunSimulation() )
	{
		Network->TrySetFluidDescriptor( pipelines[ 0 ]->GetFluidDescriptor() );
	}

	for( AKRBuildablePipeline* const Pipeline : pipelines )
	{
		Pipeline->DismantleWithChildren();
	}
	return Merged;
}
