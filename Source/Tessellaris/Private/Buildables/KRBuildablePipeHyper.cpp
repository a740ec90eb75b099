/*
 * Lets players travel along a pipe that is shaped by the spline of its base class. The travel
 * methods are thin: GetWay joins the spline with the two connections, and FPipeHyperWay answers
 * where a traveller is and which end is reached. Distances run along the spline, and no state is
 * kept per traveller.
 */
#include "Buildables/KRBuildablePipeHyper.h"

#include "Buildables/KRPipeHyperWay.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeHyper )

// Default subobjects are matched by name when saved or derived data is loaded, so a changed name
// would lose that data.
const FName AKRBuildablePipeHyper::mConnectionName0( TEXT( "PipeHyperConnection0" ) );
const FName AKRBuildablePipeHyper::mConnectionName1( TEXT( "PipeHyperConnection1" ) );

AKRBuildablePipeHyper::AKRBuildablePipeHyper()
{
	mConnection0 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( mConnectionName0 );
	mConnection1 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( mConnectionName1 );
	for( UKRPipeConnectionComponentBase* const Connection : { mConnection0, mConnection1 } )
	{
		Connection->SetMobility( EComponentMobility::Static );
		Connection->SetupAttachment( RootComponent );
	}
}

void AKRBuildablePipeHyper::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	constexpr int32 LastVersionWithRotatedTubes = 41;

	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Saves up to and including version 41 may hold a rotated actor. Its rotation is moved into
	// the spline points once the parent has loaded.
	if( saveVersion <= LastVersionWithRotatedTubes )
	{
		UnrotateForBlueprintPlaced();
	}
}

EPipeHyperEnterResult AKRBuildablePipeHyper::OnPipeEnterReal(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData, const FPipeData& predictedPipeData )
{
	// Entry is never refused, and the pipe data stays unset because there is only one route.
	return EPipeHyperEnterResult::PHER_Enter;
}

IKRPipeHyperInterface::FExits AKRBuildablePipeHyper::GetPossibleConnectionsToTransitionThrough(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	return GetWay().GetExits( connectionEnteredThrough );
}

float AKRBuildablePipeHyper::GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) { return mSplineComponent->GetSplineLength(); }

void AKRBuildablePipeHyper::GetLocationAndRotationAlongPipe(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction )
{
	GetWay().GetLocationAndDirection( distance, out_location, out_direction );
}

bool AKRBuildablePipeHyper::FindDistanceClosestToWorldLocation(
	AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const
{
	out_distance = mSplineComponent->FindDistanceClosestToWorldLocation( location );
	// A spline has a nearest point for any location, so this succeeds however far away the
	// location is. Callers have to judge the gap themselves.
	return true;
}

UKRPipeConnectionComponentBase* AKRBuildablePipeHyper::GetConnectionToTransitThrough(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset )
{
	return GetWay().GetEndAt( distance );
}

// Made anew for each query. It refers to the pipe's own spline and must not outlive the pipe.
FPipeHyperWay AKRBuildablePipeHyper::GetWay() const { return { *mSplineComponent, mConnection0, mConnection1 }; }
