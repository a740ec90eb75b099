#pragma once

#include "CommonSessionTypes.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "KRSessionSettings.generated.h"

class APlayerController;
struct FCreateNewGameParameters;
struct FSoftObjectPath;

/** Decides which kind of session the game hosts, and turns a request for a session into the settings from which the online layer creates it. */
// TODO(Online): the session definitions, their profiles and the settings model.
UCLASS( config=GameUserSettings )
class TESSELLARIS_API UKRSessionSettings : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Builds the map, the URL options and the player limit of a session. The host is null on a dedicated server; an empty map means the default map. */
	static FCommonSessionCreationSettings MakeSessionCreationSettings(
		APlayerController* host, const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& parameters );
};
