/*
 * Passes the metering data of audio buses on to listeners, with one shared monitor per bus name. A
 * monitor is created and registered on the first request and then kept in the map.
 */
#include "Audio/KRAudioMeteringSubsystem.h"

#include "AkAudioDevice.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAudioMeteringSubsystem )

void UKRAudioBusMonitor::SetMeteringFlags( EAkMeteringFlags meteringFlags )
{
	// Registers again, because the device gets the flags only with the registration.
	MeteringFlags = meteringFlags;
	RegisterWithDevice();
}

void UKRAudioBusMonitor::RegisterWithDevice()
{
	if( FAkAudioDevice* const Device = FAkAudioDevice::Get() )
	{
		Device->RegisterBusMetering( BusName, MeteringFlags, this, this );
	}
}

void UKRAudioBusMonitor::OnBusMetering( const FAkBusMeteringInfo& meteringInfo )
{
	OnBusMeteringInfoUpdate.Broadcast( meteringInfo );
	OnBusMeteringInfoUpdateNative.Broadcast( meteringInfo );
}

UKRAudioBusMonitor* UKRAudioMeteringSubsystem::GetAudioBusMonitor( const FString& busName )
{
	if( const TObjectPtr<UKRAudioBusMonitor>* const Existing = mRegisteredMonitors.Find( busName ) )
	{
		return *Existing;
	}
	UKRAudioBusMonitor* const Monitor = NewObject<UKRAudioBusMonitor>( this );
	// The name must be set before the registration, which reads it.
	Monitor->BusName = busName;
	Monitor->RegisterWithDevice();
	mRegisteredMonitors.Add( busName, Monitor );
	return Monitor;
}
