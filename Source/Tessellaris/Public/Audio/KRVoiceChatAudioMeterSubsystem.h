#pragma once

#include "KRSubsystem.h"
#include "KRVoiceChatAudioMeterSubsystem.generated.h"

/** Measures how loud the players speak. */
UCLASS()
class TESSELLARIS_API AKRVoiceChatAudioMeterSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRVoiceChatAudioMeterSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVoiceChatAudioMeterSubsystem* Get( const UObject* worldContext );
};
