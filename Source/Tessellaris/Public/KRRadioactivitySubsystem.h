#pragma once

#include "KRSubsystem.h"
#include "KRRadioactivitySubsystem.generated.h"

/** Works out where radiation is. On the server only. */
UCLASS()
class TESSELLARIS_API AKRRadioactivitySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRRadioactivitySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRadioactivitySubsystem* Get( const UObject* worldContext );
};
