/*
 * Plays the sound an animation holds for the creature that owns the mesh. Notify hands the mesh to
 * PostSound, which takes the first matching entry from FindSoundFor, gives up if the spot is out
 * of range, and posts the event through Wwise.
 */
#include "Creature/KRAnimNotify_CreatureSound.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreature.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify_CreatureSound )

UAkAudioEvent* UKRAnimNotify_CreatureSound::FindSoundFor( const AKRCreature& creature ) const
{
	for( const FCreatureSound& Sound : mCreatureSounds )
	{
		const UClass* const SoundClass = Sound.CreatureClass.LoadSynchronous();
		// The first match wins, even if its AudioEvent is null. An entry for a child class must
		// therefore stand before a parent entry with OrChildOf set.
		if( SoundClass && ( creature.GetClass() == SoundClass || ( Sound.OrChildOf && creature.IsA( SoundClass ) ) ) )
		{
			return Sound.AudioEvent;
		}
	}
	return nullptr;
}

void UKRAnimNotify_CreatureSound::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	PostSound( meshComp );
	Super::Notify( meshComp, animation, eventReference );
}

void UKRAnimNotify_CreatureSound::PostSound( USkeletalMeshComponent* meshComp ) const
{
	AKRCreature* const Creature = IsValid( meshComp ) ? Cast<AKRCreature>( meshComp->GetOwner() ) : nullptr;
	// Without an audio device the lookup is skipped, and with it the synchronous loading of
	// classes.
	UAkAudioEvent* const Sound = IsValid( Creature ) && FAkAudioDevice::Get() ? FindSoundFor( *Creature ) : nullptr;
	if( !Sound )
	{
		return;
	}
	const FVector Location = meshComp->GetSocketLocation( mBoneName );
	if( !UKRBlueprintFunctionLibrary::ImpactEffectIsWithinDistance( Creature, Creature, Location, Sound->MaxAttenuationRadius ) )
	{
		return;
	}

	bool IsNew = false;
	// A followed bone carries the sound along, while the other component stays at Location and
	// removes itself when done. It is spawned without auto-posting, because the event is posted
	// below in both cases.
	UAkComponent* const Component = bFollowBone
		? UAkGameplayStatics::GetAkComponent( meshComp, IsNew, mBoneName )
		: UAkGameplayStatics::SpawnAkComponentAtLocation( meshComp, Sound, Location, FRotator::ZeroRotator, false, true );
	if( Component )
	{
		Component->PostAkEvent( Sound );
	}
}
