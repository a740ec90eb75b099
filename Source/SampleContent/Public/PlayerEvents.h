#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "PlayerEvents.generated.h"

class AKRDeathMarker;
class AKRPlayerController;
class UKRPlayerCinematicDriver;

/** The bodies of the events that the player's controller, the death marker and the lamplighter answer. */
UCLASS()
class SAMPLECONTENT_API UPlayerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Opens the respawn screen, which asks for the new body. A player without a HUD asks at once. */
	UFUNCTION()
	static void OpenRespawnScreen( AKRPlayerController* controller, bool isJoining );

	UFUNCTION()
	static FLinearColor GetDeathMarkerColor( AKRDeathMarker* marker );

	UFUNCTION()
	static void WaveAtAudience( UKRPlayerCinematicDriver* driver );
};
