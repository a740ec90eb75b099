#include "AkGameplayStatics.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkGameplayStatics)

UAkComponent* UAkGameplayStatics::GetAkComponent(USceneComponent* AttachToComponent, bool& ComponentCreated)
{
	ComponentCreated = false;
	if (!IsValid(AttachToComponent) || !AttachToComponent->GetOwner())
	{
		return nullptr;
	}
	for (USceneComponent* Child : AttachToComponent->GetAttachChildren())
	{
		if (UAkComponent* Existing = Cast<UAkComponent>(Child))
		{
			return Existing;
		}
	}

	UAkComponent* Component = NewObject<UAkComponent>(AttachToComponent->GetOwner());
	Component->SetupAttachment(AttachToComponent);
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
	return Device && AkEvent ? Device->PostEventAtLocation(AkEvent->GetFName(), Location, Orientation) : 0;
}
