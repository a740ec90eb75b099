/*
 * Offers the ways to play a sound on an actor, on a scene component or at a location. Sounds on
 * actors and scene components share the component that GetAkComponent finds or creates, while
 * SpawnAkComponentAtLocation makes a new one each time. Functions that return an ID give 0 when
 * nothing could be posted, and those that return a component give null.
 */
#include "AkGameplayStatics.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/WorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkGameplayStatics)

UAkComponent* UAkGameplayStatics::GetAkComponent(USceneComponent* AttachToComponent, bool& ComponentCreated, const FName AttachPointName)
{
	ComponentCreated = false;
	if (!IsValid(AttachToComponent) || !AttachToComponent->GetOwner())
	{
		return nullptr;
	}
	for (USceneComponent* Child : AttachToComponent->GetAttachChildren())
	{
		// The socket must match too, so each attach point gets its own component and sounds at
		// different sockets keep their positions.
		if (UAkComponent* Existing = Cast<UAkComponent>(Child); Existing && Existing->GetAttachSocketName() == AttachPointName)
		{
			return Existing;
		}
	}

	UAkComponent* Component = NewObject<UAkComponent>(AttachToComponent->GetOwner());
	Component->SetupAttachment(AttachToComponent, AttachPointName);
	Component->RegisterComponent();
	ComponentCreated = true;
	return Component;
}

int32 UAkGameplayStatics::PostEvent(UAkAudioEvent* AkEvent, AActor* Actor)
{
	bool bCreated = false;
	UAkComponent* Component = AkEvent && Actor ? GetAkComponent(Actor->GetRootComponent(), bCreated) : nullptr;
	return Component ? Component->PostAkEvent(AkEvent) : 0;
}

int32 UAkGameplayStatics::PostEventAtLocation(UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation, UObject* WorldContextObject)
{
	FAkAudioDevice* Device = FAkAudioDevice::Get();
	// Posts straight to the device without a component, so the returned ID is all that the caller
	// gets. Use PostAkEventAtLocation to get a component.
	return Device && AkEvent ? Device->PostEventAtLocation(AkEvent->GetFName(), Location, Orientation) : 0;
}

UAkComponent* UAkGameplayStatics::SpawnAkComponentAtLocation(
	UObject* WorldContextObject, UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation, bool AutoPost, bool AutoDestroy)
{
	UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if (!World)
	{
		return nullptr;
	}
	// The component needs an actor as its owner, and the world settings are one that does not
	// depend on the caller.
	UAkComponent* const Component = NewObject<UAkComponent>(World->GetWorldSettings());
	Component->AkAudioEvent = AkEvent;
	// Must come before the event is posted, because PostAkEvent starts the timer for the
	// destruction only if this is set.
	Component->SetAutoDestroy(AutoDestroy);
	// The component is not attached to anything, so its relative transform is its world transform.
	Component->SetRelativeTransform(FTransform(Orientation, Location));
	Component->RegisterComponent();
	if (AutoPost)
	{
		Component->PostAssociatedAkEvent();
	}
	return Component;
}

UAkComponent* UAkGameplayStatics::PostAkEventAtLocation(UObject* WorldContextObject, UAkAudioEvent* AkEvent, FVector Location, FRotator Orientation)
{
	return AkEvent && FAkAudioDevice::Get() ? SpawnAkComponentAtLocation(WorldContextObject, AkEvent, Location, Orientation, true, true) : nullptr;
}

void UAkGameplayStatics::StopAndDestroyComponent(UAkComponent* Component)
{
	if (IsValid(Component))
	{
		// Stop may plan a destruction for the next tick. That does no harm after the immediate
		// one, as its callback holds the component only weakly.
		Component->Stop();
		Component->DestroyComponent();
	}
}

UAkComponent* UAkGameplayStatics::PostEventAttached(UAkAudioEvent* AkEvent, USceneComponent* AttachToComponent, const FName AttachPointName)
{
	bool bCreated = false;
	// Null as well if the target is invalid or has no owner, in which case nothing is posted.
	UAkComponent* const Component = AkEvent ? GetAkComponent(AttachToComponent, bCreated, AttachPointName) : nullptr;
	if (Component)
	{
		Component->PostAkEvent(AkEvent);
	}
	return Component;
}

void UAkGameplayStatics::StopActor(AActor* Actor)
{
	if (Actor)
	{
		// Reaches all sound components of the actor, not just those at its root.
		for (UAkComponent* const Component : TInlineComponentArray<UAkComponent*>(Actor))
		{
			Component->Stop();
		}
	}
}
