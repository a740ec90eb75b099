#pragma once

#include "KRSubsystem.h"
#include "Map/KRIconLibrary.h"
#include "Save/KRSaveInterface.h"
#include "KRIconDatabaseSubsystem.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKROnIconDatabaseAvailable );

/**
 * Merges the world's icon libraries into one table. The server decides the list of libraries, and every machine builds its table from that list.
 *
 * An icon's local id holds the index of its library from bit 16 on, and its number in that library below; 0 is no icon. The list is saved and only
 * grows, so a local id stays right within one world and its saves. What leaves the world needs an FPersistentGlobalIconId.
 */
UCLASS()
class TESSELLARIS_API AKRIconDatabaseSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRIconDatabaseSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRIconDatabaseSubsystem* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRSaveInterface
	bool ShouldSave_Implementation() const override { return true; }
	bool NeedTransform_Implementation() override { return false; }
	/** Appends the libraries that the save does not know, and builds the table again in the saved order. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	/** Finds the libraries and builds the table. Called on the server before a save is loaded. */
	void Init();
	/** Returns whether the table is built. Until then, no icon is found. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	bool IsInitialized() const { return mIsInitialized; }

	/** Appends all icons, also the hidden ones. */
	UFUNCTION( BlueprintCallable, Category = "Icon Database" )
	void GetIconData( TArray<FIconData>& out_allIconData ) const { out_allIconData.Append( mAllIconData ); }
	/** Appends the icons of a type. Those of ESIT_None are never listed. */
	UFUNCTION( BlueprintCallable, Category = "Icon Database" )
	void GetAllIconDataForType( EIconType iconType, bool includeHidden, TArray<FIconData>& out_iconData ) const;
	/** Copies an icon. Returns false, and leaves the result as it is, if there is no such icon. */
	UFUNCTION( BlueprintCallable, Category = "Icon Database" )
	bool GetIconDataForIconID( int32 iconID, FIconData& out_iconData ) const;
	/** Returns the image of an icon, and loads it if need be. Returns null if there is no such icon. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	UObject* GetIconTextureFromIconID( int32 iconID ) const;
	/** Returns the local id of the last icon with this image, or 0. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	int32 GetIconIDForTexture( UObject* texture ) const { return mTextureToIconId.FindRef( TSoftObjectPtr<UObject>( texture ) ); }

	/** Returns the local id, whether or not the library has that icon. Returns 0 if the world has no such library. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	int32 ResolvePersistentGlobalIconId( const FPersistentGlobalIconId& IconId ) const;
	/** Returns the persistent id. If the local id names no library, its path is empty and its IconID is -1. */
	UFUNCTION( BlueprintPure, Category = "Icon Database" )
	FPersistentGlobalIconId ResolveLocalIconId( int32 iconID ) const;

	/** Broadcast once, when icons can be looked up. */
	UPROPERTY( BlueprintAssignable, Category = "Icon Database" )
	FKROnIconDatabaseAvailable mOnDatabaseAvailable;

	/** The library that a persistent id without a path means. It is the first in a new world. */
	UPROPERTY( EditDefaultsOnly, Category = "Icon Database" )
	TSoftObjectPtr<UKRIconLibrary> mDefaultIconLibrary;

private:
	/** Appends the icon libraries that are not listed yet. Listed ones keep their positions, because the local ids depend on them. */
	void ScanForIconLibraries();
	/** Builds the table and announces it, unless it is built already or there are no libraries. */
	void TryInitializeDatabase();
	void BuildTable();

	UFUNCTION()
	void OnRep_GlobalIconLibraries() { TryInitializeDatabase(); }

	/** A library that no longer loads keeps its index. */
	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_GlobalIconLibraries )
	TArray<TSoftObjectPtr<UKRIconLibrary>> mGlobalIconLibraries;

	// The table. It refers to objects only softly.
	TArray<FIconData> mAllIconData;
	TMap<int32, FIconData> mIconIdToIconDataMap;
	TMap<TSoftObjectPtr<UObject>, int32> mTextureToIconId;
	TMap<EIconType, TArray<int32>> mIconIdsByType;
	bool mIsInitialized = false;
};
