#pragma once

#include "CineCameraComponent.h"
#include "Engine/TimerHandle.h"
#include "KRCineCameraComponent.generated.h"

/** The camera of the advanced photo mode, with a lens that focuses. It only exists on the machine of the player who looks through it. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRCineCameraComponent : public UCineCameraComponent
{
	GENERATED_BODY()

public:
	/** Focuses at a fixed distance. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void Photo_SetManualFocusDistance( float distance );
	/** Keeps the focus on the actor in the middle of the view. Changes nothing if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void Photo_FocusTrackLookedAtObject();
	/** Takes f-stops. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void Photo_SetAperture( float aperture ) { CurrentAperture = aperture; }
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void Photo_ResetToDefault();

	/** Finds what the camera looks at. Returns false if that is nothing. */
	bool TraceForObjects( FHitResult& out_hit ) const;

	/** Destroys the component in ten seconds, unless that has been asked for already. */
	void StartDelayedDestruction();
	void StopDelayedDestruction();

	/** Appends the lines that describe the lens and the place of the camera. */
	void GetDebugStrings( TArray<FString>& out_lines ) const;

private:
	FTimerHandle mDestructionTimerHandle;
};
