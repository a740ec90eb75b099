#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "SequencerEvents.generated.h"

class UKRPhotoModeWidget;
class UKRSequencerWidget;

/** The bodies of the events around the camera sequencer. */
UCLASS()
class SAMPLECONTENT_API USequencerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Opens the sequencer on the screen of photo mode, or closes it. */
	UFUNCTION()
	static void ToggleSequencer( UKRPhotoModeWidget* screen );

	/** Writes the cursor, and the keys of the sequence, into the sequencer's text block "Tracks". */
	UFUNCTION()
	static void ShowTracks( UKRSequencerWidget* sequencer );
	/** Removes the keys at the cursor. */
	UFUNCTION()
	static void DeleteKeysAtCursor( UKRSequencerWidget* sequencer );
};
