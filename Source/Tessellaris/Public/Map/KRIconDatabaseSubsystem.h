#pragma once

#include "KRSubsystem.h"
#include "UObject/SoftObjectPtr.h"
#include "KRIconDatabaseSubsystem.generated.h"

class UKRIconLibrary;
class UTexture2D;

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

	/** Initialises the database. Called on the server before a save is loaded. */
	void Init();
	/** Returns whether icons can be looked up. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	bool IsInitialized() const { return false; }
	/** Returns the texture of an icon, or null if there is no such icon. */
	// TODO(Map): numbering the icons. Until then, no icon is known.
	UTexture2D* GetIconTextureFromIconID( int32 iconID ) const { return nullptr; }

	/** Broadcast once, when icons can be looked up. */
	UPROPERTY( BlueprintAssignable, Category = "Icon Database" )
	FKROnIconDatabaseAvailable mOnDatabaseAvailable;

private:
	/** Appends the icon libraries that are not listed yet. Listed ones keep their positions, because icon numbers depend on them. */
	void ScanForIconLibraries();

	UPROPERTY( SaveGame )
	TArray<TSoftObjectPtr<UKRIconLibrary>> mGlobalIconLibraries;
};
