#pragma once

#include "AkGameplayTypes.h"
#include "Delegates/Delegate.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "KRAudioMeteringSubsystem.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FBusMeteringCallback, const FAkBusMeteringInfo&, meteringInfo );

/** Tells how loud one bus of the sound engine is. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRAudioBusMonitor : public UObject, public IAkBusMeteringInterface
{
	GENERATED_BODY()

public:
	/** Chooses what is measured, and asks the audio device for it. */
	UFUNCTION( BlueprintCallable, Category = "Audio" )
	void SetMeteringFlags( EAkMeteringFlags meteringFlags );

	/** Asks the audio device, if there is one, for the readings of the bus. */
	void RegisterWithDevice();

	void OnBusMetering( const FAkBusMeteringInfo& meteringInfo ) override;

	UPROPERTY( BlueprintAssignable, Category = "Audio" )
	FBusMeteringCallback OnBusMeteringInfoUpdate;
	/** Broadcast after OnBusMeteringInfoUpdate. */
	TMulticastDelegate<void( const FAkBusMeteringInfo& )> OnBusMeteringInfoUpdateNative;

	UPROPERTY( BlueprintReadOnly, Category = "Audio" )
	FString BusName;

	UPROPERTY( BlueprintReadOnly, Category = "Audio" )
	EAkMeteringFlags MeteringFlags = EAkMeteringFlags::None;
};

/** Keeps one monitor for each bus that was asked for. */
UCLASS()
class TESSELLARIS_API UKRAudioMeteringSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns the monitor of a bus, and creates it at the first call. The case of the name does not matter. */
	UFUNCTION( BlueprintCallable, Category = "Audio" )
	UKRAudioBusMonitor* GetAudioBusMonitor( const FString& busName );

private:
	UPROPERTY( Transient )
	TMap<FString, TObjectPtr<UKRAudioBusMonitor>> mRegisteredMonitors;
};
