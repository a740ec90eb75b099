/*
 * Plays the effects of a mesh animation at a place given relative to the mesh. Fire is const and
 * leaves no state in the notify; a newly created sound component is recorded on the mesh instead,
 * which later stops and destroys it. Both versions of Fire dereference the component, so it must
 * not be null.
 */
#include "Rendering/KRStaticNotifyBase.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Kismet/GameplayStatics.h"
#include "NiagaraFunctionLibrary.h"
#include "NiagaraSystem.h"
#include "Particles/ParticleSystem.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStaticNotifyBase )

FTransform UKRStaticNotifyBase::GetWorldTransform( const UKRVertexAnimatedMeshComponent& component ) const
{
	// The local transform is applied first, so the mesh scales and rotates the offset: 100 units
	// at a mesh scale of 2 end up 200 units away.
	return LocalTransform * component.GetComponentTransform();
}

void UKRStaticVFXNotify::Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const
{
	// A particle system takes precedence over the Niagara system. It is attached and needs the
	// relative transform, while Niagara is spawned at a world place.
	if( PSSystem )
	{
		UGameplayStatics::SpawnEmitterAttached( PSSystem, component, NAME_None, LocalTransform.GetLocation(), LocalTransform.Rotator(),
			LocalTransform.GetScale3D(), EAttachLocation::KeepRelativeOffset, true );
		return;
	}
	const FTransform Place = GetWorldTransform( *component );
	UNiagaraFunctionLibrary::SpawnSystemAtLocation( component, NPSSystem, Place.GetLocation(), Place.Rotator(), Place.GetScale3D() );
}

void UKRStaticSFXNotify::Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const
{
	const FAkAudioDevice* const Device = FAkAudioDevice::Get();
	const FVector Location = GetWorldTransform( *component ).GetLocation();
	// The notify belongs to no world, so the listeners are those of the mesh's world.
	if( !Device || !Device->IsEventAudible( AKEvent, Location, component->GetWorld() ) )
	{
		return;
	}
	bool IsNew = false;
	if( UAkComponent* const Sound = UAkGameplayStatics::GetAkComponent( component, IsNew ) )
	{
		Sound->StopWhenOwnerDestroyed = true;
		Sound->PostAkEvent( AKEvent );
		// The value is the speed in percent, at least 1: a speed of 0.75 gives 75.
		Sound->SetRTPCValue( nullptr, FMath::Max( 100.f * component->GetAnimationSpeed(), 1.f ), 0, RTPCName );
		Sound->SetWorldLocation( Location );
		if( IsNew )
		{
			component->mSpawnedAkSoundComponents.Add( GetFName(), Sound );
		}
	}
}
