#pragma once

#include "KRSubsystem.h"
#include "UObject/SoftObjectPtr.h"
#include "KRIconDatabaseSubsystem.generated.h"

class UKRIconLibrary;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKROnIconDatabaseAvailable );

/** Gives every icon of the world's icon libraries a number. */
UCLASS()
class TESSELLARIS_API AKRIconDatabaseSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRIconDatabaseSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRIconDatabaseSubsystem* Get( const UObject* worldContext );

	/** On the server, before a save is loaded. */
	void Init();
	/** Whether icons can be asked for. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	bool IsInitialized() const { return false; }

	/** Once, when icons can be asked for. */
	UPROPERTY( BlueprintAssignable, Category = "Icon Database" )
	FKROnIconDatabaseAvailable mOnDatabaseAvailable;

private:
	/** Adds the libraries that are not listed yet. The others keep their places: icon numbers depend on them. */
	void ScanForIconLibraries();

	UPROPERTY( SaveGame )
	TArray<TSoftObjectPtr<UKRIconLibrary>> mGlobalIconLibraries;
};
