/*
 * Holds the geometry collection of a breaking pillar and pushes its pieces away from the point of
 * the hit.
 */
#include "World/KRGasPillarDesctructionActor.h"

#include "GeometryCollection/GeometryCollectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGasPillarDesctructionActor )

AKRGasPillarDesctructionActor::AKRGasPillarDesctructionActor()
{
	mGeometryCollectionComponent = CreateDefaultSubobject<UGeometryCollectionComponent>( TEXT( "GeometryCollection" ) );
	mGeometryCollectionComponent->SetMobility( EComponentMobility::Movable );
	RootComponent = mGeometryCollectionComponent;
}

void AKRGasPillarDesctructionActor::SetDestructionInfo( float damageScale, const FVector& location )
{
	constexpr double MinRadius = 500.0;
	mAppliedDamageScale = damageScale;
	mForceLocation = location;

	// Twice the distance puts the actor halfway into the linear falloff: a hit 400 away gives 800,
	// while one 100 away is raised to 500. The impulse is applied as a velocity change, so mass
	// does not matter.
	const float Radius = static_cast<float>( FMath::Max( 2.0 * FVector::Dist( location, GetActorLocation() ), MinRadius ) );
	mGeometryCollectionComponent->AddRadialImpulse( location, Radius, damageScale * mDestructionImpulseScale, RIF_Linear, true );
	OnDestructionInfoSet();
}
