/*
 * Handles sound state that belongs to no single component: global parameters and the receivers of
 * bus meterings. Parameters for an actor are passed on to a sound component at its root, while
 * SendBusMetering delivers to what RegisterBusMetering has stored.
 */
#include "AkAudioDevice.h"

#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "AkGameplayTypes.h"
#include "Engine/Canvas.h"
#include "GameFramework/Actor.h"
#include "UObject/UObjectIterator.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkGameplayTypes)

FAkAudioDevice* FAkAudioDevice::Device = nullptr;

void FAkAudioDevice::DisplayDebug(const UWorld* World, UCanvas* Canvas, bool bShowAttenuations)
{
	for (const UAkComponent* Component : TObjectRange<UAkComponent>())
	{
		// The range covers the components of all worlds, so those of other worlds are skipped.
		if (Component->GetWorld() == World && Component->HasActiveEvents())
		{
			const FString Attenuation = bShowAttenuations ? FString::Printf(TEXT(", attenuation %.2f"), Component->AttenuationScalingFactor) : FString();
			Canvas->DisplayDebugManager.DrawString(
				FString::Printf(TEXT("%s in %s%s"), *Component->GetName(), *GetNameSafe(Component->GetOwner()), *Attenuation));
		}
	}
}

void FAkAudioDevice::SetRTPCValue(const TCHAR* Name, float Value, int32 InterpolationTimeMs, AActor* Actor)
{
	if (!Actor)
	{
		GlobalParameters.Add(Name, Value);
		return;
	}
	bool bCreated = false;
	// Creates the component if the root has none, so a value can be set before the first sound is
	// posted.
	if (UAkComponent* const Component = UAkGameplayStatics::GetAkComponent(Actor->GetRootComponent(), bCreated))
	{
		Component->SetRTPCValue(FName(Name), Value, InterpolationTimeMs);
	}
}

void FAkAudioDevice::RegisterBusMetering(const FString& BusName, EAkMeteringFlags MeteringFlags, UObject* Owner, IAkBusMeteringInterface* MeteringInterface)
{
	// Each interface has one registration at most, so registering it again replaces its bus and
	// flags. Entries whose owner is gone are dropped on the way.
	BusMeterings.RemoveAll([&](const FBusMetering& Metering) { return Metering.MeteringInterface == MeteringInterface || !Metering.Owner.IsValid(); });
	BusMeterings.Add({ BusName, MeteringFlags, Owner, MeteringInterface });
}

void FAkAudioDevice::SendBusMetering(const FString& BusName, const FAkBusMeteringInfo& MeteringInfo) const
{
	// Runs over a copy, because a receiver may register again during the call and so change the
	// array.
	for (const FBusMetering& Metering : TArray<FBusMetering>(BusMeterings))
	{
		if (Metering.BusName == BusName && Metering.Owner.IsValid())
		{
			Metering.MeteringInterface->OnBusMetering(MeteringInfo);
		}
	}
}
