/*
 * Sets up ramps and their lightweight variant, works out a ramp's angle, and lifts double ramps
 * from older saves to the origin in use now.
 */
#include "Buildables/KRBuildableRamp.h"

#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRamp )

AKRBuildableRamp::AKRBuildableRamp( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mOcclusionShape = EKRRainOcclusionShape::ROCS_Ramp;
}

void AKRBuildableRamp::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// In saves up to this version, the origin of a double ramp lay lower by the ramp's height.
	constexpr int32 LastVersionWithLowDoubleRamps = 26;
	// A double ramp of height 400 from a version 26 save moves up by 400, while one from version
	// 27 keeps its place.
	if( mIsDoubleRamp && saveVersion <= LastVersionWithLowDoubleRamps )
	{
		// A registered static component refuses to move, so the root is unregistered and made
		// movable for the shift. Restoring both afterwards leaves it static and registered at the
		// new place.
		RootComponent->UnregisterComponent();
		RootComponent->SetMobility( EComponentMobility::Movable );
		SetActorLocation( RootComponent->GetComponentLocation() + FVector( 0.0, 0.0, mHeight ) );
		RootComponent->SetMobility( EComponentMobility::Static );
		RootComponent->RegisterComponent();
	}
}

float AKRBuildableRamp::CalculateRampAngle() const
{
	return mElevation == 0.f ? 0.f : FMath::RadiansToDegrees( FMath::Asin( FMath::Clamp( mElevation / mDepth, -1.f, 1.f ) ) );
}

// Leaves out the parent's mesh subobject, so code for this class must not count on having that
// component.
AKRBuildableRampLightweight::AKRBuildableRampLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
