/*
 * Keeps soft references to data tables in the project's Game config, so that reading the settings
 * loads none of them. Callers reach the getters through the class default object, and a table is
 * loaded when its getter first needs it.
 */
#pragma once

#include "Engine/DataTable.h"
#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KROnlineIntegrationSettings.generated.h"

/** Names the tables of the online features. Each getter loads its table, and returns null if none is set. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Online Integration") )
class TESSELLARIS_API UKROnlineIntegrationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static const UKROnlineIntegrationSettings* Get() { return GetDefault<UKROnlineIntegrationSettings>(); }

	/* Blocks until the table is in memory. The soft pointer does not keep it there, so a caller
	   that stores the result needs a strong reference. */
	UDataTable* GetOnlineStatDataTable() const { return mOnlineStatDataTable.LoadSynchronous(); }
	UDataTable* GetOnlineAggregatedStatDataTable() const { return mOnlineAggregatedStatDataTable.LoadSynchronous(); }
	UDataTable* GetSessionValidationRowDescTable() const { return mSessionValidationRowDescTable.LoadSynchronous(); }
	UDataTable* GetReadOnlySessionInfoRowDescTable() const { return mSessionInformationRowDescTable.LoadSynchronous(); }

private:
	/* The property name is the config key, so renaming it drops the configured table. */
	UPROPERTY( EditAnywhere, config, Category = "Game" )
	TSoftObjectPtr<UDataTable> mOnlineStatDataTable;

	UPROPERTY( EditAnywhere, config, Category = "Game" )
	TSoftObjectPtr<UDataTable> mOnlineAggregatedStatDataTable;

	UPROPERTY( EditAnywhere, config, Category = "Game" )
	TSoftObjectPtr<UDataTable> mSessionValidationRowDescTable;

	UPROPERTY( EditAnywhere, config, Category = "Game" )
	TSoftObjectPtr<UDataTable> mSessionInformationRowDescTable;
};
