#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "AkGameplayStatics.generated.h"

class AActor;
class UAkAudioEvent;
class UAkComponent;
class USceneComponent;

/** Posts sounds for callers that have no sound component of their own. Functions that post return a playing id, or 0 when nothing plays. */
UCLASS()
class AKAUDIO_API UAkGameplayStatics : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Finds the sound component that is attached to a component at this socket, or creates one. Returns null for a component without an owner. */
	UFUNCTION(BlueprintCallable, Category=Audio)
	static UAkComponent* GetAkComponent(USceneComponent* AttachToComponent, bool& ComponentCreated, FName AttachPointName = NAME_None);

	/** Spawns a sound component that belongs to the world settings, and posts the event on it if AutoPost is set. Returns null without a world. */
	static UAkComponent* SpawnAkComponentAtLocation(
		UObject* WorldContextObject, UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation, bool AutoPost, bool AutoDestroy = false);

	/**
	 * Posts an event at a place, on a new sound component that destroys itself when the sound has ended. Returns null without an event, a world or an
	 * audio device.
	 */
	static UAkComponent* PostAkEventAtLocation(UObject* WorldContextObject, UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation);

	/** Does nothing for a component that is null or already destroyed. */
	static void StopAndDestroyComponent(UAkComponent* Component);

	/** Posts an event on the sound component of the actor's root. */
	UFUNCTION(BlueprintCallable, Category=Audio)
	static int32 PostEvent(UAkAudioEvent* AkEvent, AActor* Actor);

	/** Posts an event on the sound component at a socket of a scene component, and returns the sound component; null if nothing was posted. */
	static UAkComponent* PostEventAttached(UAkAudioEvent* AkEvent, USceneComponent* AttachToComponent, FName AttachPointName = NAME_None);
	/** Stops the events on all sound components of an actor. */
	static void StopActor(AActor* Actor);

	/** Posts an event at a place in the world. Does nothing in a process without an audio device. */
	UFUNCTION(BlueprintCallable, Category=Audio, meta=(WorldContext="WorldContextObject"))
	static int32 PostEventAtLocation(UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation, UObject* WorldContextObject);
};
