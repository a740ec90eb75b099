#include "World/KRRadioactiveActor.h"

#include "Components/SceneComponent.h"
#include "World/KRRadioactivitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRadioactiveActor )

AKRRadioactiveActor::AKRRadioactiveActor()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
}

void AKRRadioactiveActor::BeginPlay()
{
	Super::BeginPlay();
	if( AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() ) )
	{
		// The actor begins play again when its level is hidden and shown, and must not radiate twice then.
		Radioactivity->ClearEmitters( this );
		Radioactivity->SetEmitter( this, RootComponent, FVector::ZeroVector, mRadioactiveDecay, INDEX_NONE );
	}
}
