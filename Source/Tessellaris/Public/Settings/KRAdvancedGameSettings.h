#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "UObject/Interface.h"
#include "KRAdvancedGameSettings.generated.h"

UINTERFACE( MinimalAPI, meta=(CannotImplementInterfaceInBlueprint) )
class UKRAdvancedGameSettingsInterface : public UInterface
{
	GENERATED_BODY()
};

/** Takes the rules of a session as one text. */
class TESSELLARIS_API IKRAdvancedGameSettingsInterface
{
	GENERATED_BODY()

public:
	/** "key=value," for each setting. */
	virtual void DeserializeSettingsFromString( const FString& settings ) = 0;
};

/** The rules that a session was started with. */
UCLASS()
class TESSELLARIS_API UKRAdvancedGameSettings : public UWorldSubsystem, public IKRAdvancedGameSettingsInterface
{
	GENERATED_BODY()

public:
	void DeserializeSettingsFromString( const FString& settings ) override;
};
