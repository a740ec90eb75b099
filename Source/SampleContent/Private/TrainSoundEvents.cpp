/*
 * Plays and stops train sounds on two audio components, one for the wheelsets and one for the
 * engines. Sounds are started by posting an event but ended by stopping the whole component.
 */
#include "TrainSoundEvents.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Railroad/KRTrainSoundComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TrainSoundEvents )

static UAkAudioEvent* LoadTrainSound( const TCHAR* name )
{
	// The name is the object inside the package: "Sound_Roll" loads
	// "/Game/Railroad/TrainSounds.Sound_Roll".
	return LoadObject<UAkAudioEvent>( nullptr, *FString::Printf( TEXT( "/Game/Railroad/TrainSounds.%s" ), name ) );
}

void UTrainSoundEvents::StartRolling( UKRTrainSoundComponent* train ) { train->mWheelsetsAkComponent->PostAkEvent( LoadTrainSound( TEXT( "Sound_Roll" ) ) ); }

// Rolling and braking share this component, so a squeal ends here too.
void UTrainSoundEvents::StopRolling( UKRTrainSoundComponent* train ) { train->mWheelsetsAkComponent->Stop(); }

void UTrainSoundEvents::Brake( UKRTrainSoundComponent* train ) { train->mWheelsetsAkComponent->PostAkEvent( LoadTrainSound( TEXT( "Sound_Squeal" ) ) ); }

void UTrainSoundEvents::StartEngines( UKRTrainSoundComponent* train ) { train->mEnginesAkComponent->PostAkEvent( LoadTrainSound( TEXT( "Sound_Hum" ) ) ); }

void UTrainSoundEvents::StopEngines( UKRTrainSoundComponent* train ) { train->mEnginesAkComponent->Stop(); }

void UTrainSoundEvents::StopAll( UKRTrainSoundComponent* train )
{
	StopRolling( train );
	StopEngines( train );
}
