#pragma once

#include "Character/KRUseState.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "MusicPlayerEvents.generated.h"

class AKRBoomBoxPlayer;
class AKRCharacterPlayer;
class AKREquipmentBoomBox;

/** The bodies of the events that the rattle box answers. */
UCLASS()
class SAMPLECONTENT_API UMusicPlayerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	// Each sequence plays a gesture on every machine. When it is over, the machine of the acting player makes the request.
	UFUNCTION()
	static void LoadTape( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	/** Shows the new cover at once. */
	UFUNCTION()
	static void SwitchTape( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void Play( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void Stop( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void PlayNextSong( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void PlayPreviousSong( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void FireTurboBass( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );

	UFUNCTION()
	static void Thump( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player );
	UFUNCTION()
	static void PickUp( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player, const FUseState& state );

	/** Changes to the tape that follows the loaded one among those that are unlocked. */
	UFUNCTION()
	static void ChooseNextTape( AKREquipmentBoomBox* handle );
};
