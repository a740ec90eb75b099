#include "Buildables/KRBuildablePipeline.h"

#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRSplineShape.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"

/** Returns true if the two pipelines can become one, and logs why if they cannot. */
static bool CanMergePipelines( const AKRBuildablePipeline& earlier, const AKRBuildablePipeline& later )
{
	if( later.GetConnection0()->GetConnection() != earlier.GetConnection1() )
	{
		UE_LOG( LogHologram, Warning, TEXT( "AKRBuildablePipeline::Merge, failed to merge, '%s' and '%s' are not connected." ), *earlier.GetName(),
			*later.GetName() );
	}
	else if( earlier.GetClass() != later.GetClass() )
	{
		UE_LOG( LogHologram, Warning, TEXT( "AKRBuildablePipeline::Merge, failed to merge, '%s' and '%s' are not of the same class." ), *earlier.GetName(),
			*later.GetName() );
	}
	else if( earlier.IsAboutToBeDismantled() || later.IsAboutToBeDismantled() )
	{
		// Players often dismantle pipelines with the attachment between them.
		UE_LOG( LogHologram, Log, TEXT( "AKRBuildablePipeline::Merge, failed to merge, '%s' or '%s' is about to be dismantled." ), *earlier.GetName(),
			*later.GetName() );
	}
	else
	{
		return true;
	}
	return false;
}

TArray<AKRBuildablePipeline*> AKRBuildablePipeline::Split( AKRBuildablePipeline* pipeline, float offset, bool connectNewPipelines, AActor* instigator )
{
	check( pipeline );
	check( pipeline->mSplineData.Num() == pipeline->mSplineComponent->GetNumberOfSplinePoints() );
	if( !( offset > 0.f && offset < pipeline->mLength ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildablePipeline::Split, failed to split '%s'." ), *pipeline->GetName() );
		return {};
	}

	KRSplineShape::FPoints FirstPoints, SecondPoints;
	KRSplineShape::SplitPoints( *pipeline->mSplineComponent, pipeline->mSplineData, offset, FirstPoints, SecondPoints );
	const FTransform& Transform = pipeline->GetActorTransform();
	const FTransform SecondTransform( Transform.TransformPosition( KRSplineShape::MoveToOrigin( SecondPoints ) ) );

	const TArray<AKRBuildablePipeline*> Pieces = { CastChecked<AKRBuildablePipeline>( pipeline->SpawnReplacement( Transform, MoveTemp( FirstPoints ) ) ),
		CastChecked<AKRBuildablePipeline>( pipeline->SpawnReplacement( SecondTransform, MoveTemp( SecondPoints ) ) ) };
	MoveOuterEnds( *pipeline, *pipeline, *Pieces[ 0 ], *Pieces[ 1 ], TEXT( "AKRBuildablePipeline::Split" ) );
	if( connectNewPipelines )
	{
		Pieces[ 0 ]->mConnection1->SetConnection( Pieces[ 1 ]->mConnection0 );
	}
	for( AKRBuildablePipeline* const Piece : Pieces )
	{
		Piece->mIgnoreActorsForIndicator = { pipeline, pipeline->GetFlowIndicator() };
		Piece->DeferredBeginPlay();
	}
	pipeline->DismantleWithChildren();
	return Pieces;
}

AKRBuildablePipeline* AKRBuildablePipeline::Merge( TArray<AKRBuildablePipeline*> pipelines, AActor* instigator )
{
	check( pipelines.Num() >= 2 );
	check( !pipelines.Contains( nullptr ) );
	AKRBuildablePipeline* const First = pipelines[ 0 ];
	for( int32 Index = 1; Index < pipelines.Num(); ++Index )
	{
		// A list that has gone round a closed loop names its first pipeline again.
		if( pipelines[ Index ] == First || !CanMergePipelines( *pipelines[ Index - 1 ], *pipelines[ Index ] ) )
		{
			return nullptr;
		}
	}

	KRSplineShape::FPoints Points = KRSplineShape::JoinPoints( pipelines );
	KRSplineShape::Straighten( Points, true );
	AKRBuildablePipeline* const Merged = CastChecked<AKRBuildablePipeline>( First->SpawnReplacement( First->GetActorTransform(), MoveTemp( Points ) ) );
	if( pipelines.ContainsByPredicate( [ First ]( const AKRBuildablePipeline* each ) { return each->GetBlueprintProxy() != First->GetBlueprintProxy(); } ) )
	{
		Merged->SetBlueprintProxy( nullptr ); // What reaches beyond a placed blueprint does not fall with it.
	}
	MoveOuterEnds( *First, *pipelines.Last(), *Merged, *Merged, TEXT( "AKRBuildablePipeline::Merge" ) );

	Merged->mIgnoreActorsForIndicator.Add( instigator );
	for( AKRBuildablePipeline* const Pipeline : pipelines )
	{
		Merged->mIgnoreActorsForIndicator.Append( { Pipeline, Pipeline->GetFlowIndicator() } );
		Merged->mFluidBox.Content += Pipeline->mFluidBox.Content;
		Pipeline->mFluidBox.Content = 0.f;
	}
	Merged->DeferredBeginPlay();

	// Without a pipe as neighbour the merged pipeline starts a new network, and its fluid would lose its type.
	const AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( *Merged );
	AKRPipeNetwork* const Network = Subsystem ? Subsystem->FindPipeNetwork( Merged->GetIntegrantNetworkID() ) : nullptr;
	if( Network && !Network->ShouldRunSimulation() )
	{
		Network->TrySetFluidDescriptor( First->GetFluidDescriptor() );
	}

	for( AKRBuildablePipeline* const Pipeline : pipelines )
	{
		Pipeline->DismantleWithChildren();
	}
	return Merged;
}
