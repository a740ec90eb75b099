/*
 * Holds the tilt of a floodlight's lamp and applies it to the fixture component once, when play
 * begins.
 */
#include "Buildables/KRBuildableFloodlight.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFloodlight )

const FName AKRBuildableFloodlight::FIXTURE_COMPONENT_NAME = TEXT( "LightFixture" );

static constexpr int32 MaxFloodlightFixtureAngle = 60;

void AKRBuildableFloodlight::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients receive the angle only with the actor's initial data, so later changes on the server
	// do not reach them.
	DOREPLIFETIME_CONDITION( AKRBuildableFloodlight, mFixtureAngle, COND_InitialOnly );
}

void AKRBuildableFloodlight::BeginPlay()
{
	if( USceneComponent* const Fixture = FindObjectFast<USceneComponent>( this, FIXTURE_COMPONENT_NAME ) )
	{
		Fixture->SetRelativeRotation( FRotator( mFixtureAngle, 0.0, 0.0 ) );
	}
	Super::BeginPlay();
}

// Stores the angle without turning the fixture, so it must be called before BeginPlay to show.
void AKRBuildableFloodlight::SetFixtureAngle( int32 angle ) { mFixtureAngle = FMath::Clamp( angle, 0, MaxFloodlightFixtureAngle ); }
