#pragma once

#include "Engine/DeveloperSettings.h"
#include "Engine/EngineTypes.h"
#include "UObject/SoftObjectPtr.h"
#include "KRLocalizationSettings.generated.h"

class UDataTable;

/** Says where the game's localized texts are stored. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Localization Settings") )
class TESSELLARIS_API UKRLocalizationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Folder of the CSV string tables, within the project's content. */
	UPROPERTY( EditAnywhere, config, Category = "String Tables" )
	FDirectoryPath StringTablesFolder;

	/** The languages that the options offer. */
	UPROPERTY( EditAnywhere, config, Category = "Languages" )
	TSoftObjectPtr<UDataTable> mOptionsMenuLanugagesDataTable;

	// For the tools that exchange tables with translators.

	UPROPERTY( EditAnywhere, config, Category = "Tools" )
	TSoftObjectPtr<UDataTable> PatchTable;

	UPROPERTY( EditAnywhere, config, Category = "Tools" )
	TArray<FString> MetaDataColumns;

	UPROPERTY( EditAnywhere, config, Category = "Tools" )
	bool bStopOnError = false;
};
