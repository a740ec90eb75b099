#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "Templates/SubclassOf.h"
#include "CreativeTools.generated.h"

class UKRSchematic;

/** Grants the players of a server the endless sources and drains as soon as creative mode is on. */
UCLASS( config=Game )
class SAMPLECONTENT_API UCreativeTools : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	void OnWorldBeginPlay( UWorld& world ) override;

	/** What creative mode grants. */
	UPROPERTY( config )
	TSubclassOf<UKRSchematic> mSchematic;

private:
	void OnCreativeModeChanged( bool isEnabled );
};
