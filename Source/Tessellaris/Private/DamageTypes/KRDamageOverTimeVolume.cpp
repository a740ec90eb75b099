#include "DamageTypes/KRDamageOverTimeVolume.h"

#include "Atmosphere/KRSharedPostProcessSettings.h"
#include "DamageTypes/KRDotComponent.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDamageOverTimeVolume )

AKRDamageOverTimeVolume::AKRDamageOverTimeVolume()
{
	mDotComponent = CreateDefaultSubobject<UKRDotComponent>( TEXT( "DotComponent" ) );
	mDotComponent->SetupAttachment( RootComponent );
}

void AKRDamageOverTimeVolume::PostRegisterAllComponents()
{
	Super::PostRegisterAllComponents();
	if( mPostProcessSettings )
	{
		GetWorld()->InsertPostProcessVolume( this );
	}
}

void AKRDamageOverTimeVolume::PostUnregisterAllComponents()
{
	Super::PostUnregisterAllComponents();
	if( UWorld* const World = GetWorld() )
	{
		World->RemovePostProcessVolume( this );
	}
}

bool AKRDamageOverTimeVolume::EncompassesPoint( FVector point, float sphereRadius, float* out_distanceToPoint )
{
	return Super::EncompassesPoint( point, sphereRadius, out_distanceToPoint );
}

FPostProcessVolumeProperties AKRDamageOverTimeVolume::GetProperties() const
{
	return UKRSharedPostProcessSettings::MakeVolumeProperties( mPostProcessSettings );
}
