/*
 * Carries a player in a straight line through the building that this passthrough is snapped into.
 * BeginPlay puts one connection at each end of the generated meshes, and the travel methods then
 * work with nothing but the line from mConnection0 to mConnection1. Each distance is counted from
 * mConnection0 and ends at mSnappedBuildingThickness. No per-traveller state is kept, so the pipe
 * data passes through unread and unwritten.
 */
#include "Buildables/KRBuildablePassthroughPipeHyper.h"

#include "Buildables/KRPipeHyperWay.h"
#include "Components/StaticMeshComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePassthroughPipeHyper )

static void PlaceTubeHoleConnection( USceneComponent& connection, const FVector& location, const FRotator& rotation )
{
	// A static component can only be moved while it is not registered.
	connection.UnregisterComponent();
	connection.SetRelativeLocationAndRotation( location, rotation );
	connection.RegisterComponent();
}

AKRBuildablePassthroughPipeHyper::AKRBuildablePassthroughPipeHyper()
{
	PrimaryActorTick.bCanEverTick = false;

	mConnection0 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( TEXT( "Connection0" ) );
	mConnection1 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( TEXT( "Connection1" ) );
	for( UKRPipeConnectionComponentBase* const Connection : { mConnection0, mConnection1 } )
	{
		Connection->SetMobility( EComponentMobility::Static );
		Connection->SetupAttachment( RootComponent );
	}
}

void AKRBuildablePassthroughPipeHyper::BeginPlay()
{
	Super::BeginPlay();

	// Both ends are read from the mesh list, so it must hold at least one mesh once the parent's
	// BeginPlay has returned. With a single mesh at height 0 and an end cap translation of 50
	// upwards, mConnection0 lands at -50 and mConnection1 at +50, facing opposite ways.
	PlaceTubeHoleConnection( *mConnection0, mGeneratedMeshComponents.Last()->GetRelativeLocation() - mEndCapTranslation, mEndCapRotation );
	PlaceTubeHoleConnection(
		*mConnection1, mGeneratedMeshComponents[ 0 ]->GetRelativeLocation() + mEndCapTranslation, ( -mEndCapRotation.Vector() ).Rotation() );
}

FVector AKRBuildablePassthroughPipeHyper::GetTravelDirection() const
{
	// Gives a zero vector if the two connections coincide; every distance then maps to the
	// location of mConnection0.
	return ( mConnection1->GetComponentLocation() - mConnection0->GetComponentLocation() ).GetSafeNormal();
}

IKRPipeHyperInterface::FExits AKRBuildablePassthroughPipeHyper::GetPossibleConnectionsToTransitionThrough(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	FExits Exits;
	Exits.Emplace( mConnection0, 0.f );
	Exits.Emplace( mConnection1, mSnappedBuildingThickness );
	return Exits;
}

EPipeHyperEnterResult AKRBuildablePassthroughPipeHyper::OnPipeEnterReal(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData, const FPipeData& predictedPipeData )
{
	return EPipeHyperEnterResult::PHER_Enter;
}

float AKRBuildablePassthroughPipeHyper::GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) { return mSnappedBuildingThickness; }

void AKRBuildablePassthroughPipeHyper::GetLocationAndRotationAlongPipe(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction )
{
	out_direction = GetTravelDirection();
	out_location = mConnection0->GetComponentLocation() + out_direction * distance;
}

bool AKRBuildablePassthroughPipeHyper::FindDistanceClosestToWorldLocation(
	AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const
{
	// The dot product projects the location onto the line, so a sideways offset does not count.
	// With a thickness of 400, a point 100 along and 30 aside gives 100 and true, while one 5
	// before mConnection0 gives -5 and false. The distance is written in both cases.
	out_distance = static_cast<float>( ( location - mConnection0->GetComponentLocation() ) | GetTravelDirection() );
	return out_distance >= 0.f && out_distance <= mSnappedBuildingThickness;
}

UKRPipeConnectionComponentBase* AKRBuildablePassthroughPipeHyper::GetConnectionToTransitThrough(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset )
{
	return FPipeHyperWay::GetEndAt( distance, mSnappedBuildingThickness, mConnection0, mConnection1 );
}
