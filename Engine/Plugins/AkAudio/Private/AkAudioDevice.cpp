#include "AkAudioDevice.h"

#include "AkGameplayTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkGameplayTypes)

FAkAudioDevice* FAkAudioDevice::Device = nullptr;

void FAkAudioDevice::RegisterBusMetering(const FString& BusName, EAkMeteringFlags MeteringFlags, UObject* Owner, IAkBusMeteringInterface* MeteringInterface)
{
	BusMeterings.RemoveAll([&](const FBusMetering& Metering) { return Metering.MeteringInterface == MeteringInterface || !Metering.Owner.IsValid(); });
	BusMeterings.Add({ BusName, MeteringFlags, Owner, MeteringInterface });
}

void FAkAudioDevice::SendBusMetering(const FString& BusName, const FAkBusMeteringInfo& MeteringInfo) const
{
	for (const FBusMetering& Metering : TArray<FBusMetering>(BusMeterings))
	{
		if (Metering.BusName == BusName && Metering.Owner.IsValid())
		{
			Metering.MeteringInterface->OnBusMetering(MeteringInfo);
		}
	}
}
