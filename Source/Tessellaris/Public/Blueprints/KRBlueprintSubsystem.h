#pragma once

#include "Blueprints/KRBlueprintTypes.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRBlueprintSubsystem.generated.h"

class AKRBlueprintProxy;
class AKRBuildEffectActor;
class AKRBuildableBlueprintDesigner;
class UKRBlueprintCategory;
class UKRBlueprintDescriptor;
class UKRBlueprintRemoteCallObject;
class UKRBlueprintSubCategory;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBlueprintDescriptorUpdated, UKRBlueprintDescriptor*, blueprintDescriptor );

/**
 * Keeps the players' factory blueprints.
 *
 * Each blueprint is a pair of files on the server, and every client keeps a copy of both. The subsystem makes a descriptor from each pair and sorts the
 * descriptors into categories. Only the category records are saved with the world. Blueprint names are compared case-insensitively.
 *
 * It also turns buildings into files and files into buildings. Previews are built in a second world, which has no game mode and no subsystems, and in
 * which no actor begins play.
 */
UCLASS()
class TESSELLARIS_API AKRBlueprintSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRBlueprintSubsystem();

	static AKRBlueprintSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRBlueprintSubsystem* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Reads the files and creates the categories and descriptors. A client does so as soon as it has all subsystems. */
	void Init();

	// --- Descriptors, in KRBlueprintSubsystem_Categories.cpp ---

	const TArray<TObjectPtr<UKRBlueprintDescriptor>>& GetAllBlueprintDescriptors() const { return mAllBlueprintDescriptors; }
	UFUNCTION( BlueprintPure, Category = "Blueprint", meta=(WorldContext="worldContext") )
	static void GetBlueprintDescriptors( TArray<UKRBlueprintDescriptor*>& out_descriptors, UObject* worldContext );
	/** Returns the descriptor of this name, or null. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	UKRBlueprintDescriptor* GetBlueprintDescriptorByName( const FText& name ) const;
	UKRBlueprintDescriptor* FindBlueprintDescriptor( const FString& name ) const;

	/**
	 * Creates the descriptor of a blueprint and lists it in the record's sub-category, or in the undefined one.
	 *
	 * @param markForRefresh whether to read its files again in the next tick. A blueprint that was just written needs it, because only blueprints with a
	 * cached header can be loaded.
	 */
	UKRBlueprintDescriptor* CreateBlueprintDescriptor( const FBlueprintRecord& record, const FBlueprintHeader& header, bool markForRefresh );
	/** Stores an edited descriptor in its configuration file, and sends it to the other machines. */
	void NotifyBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor );

	/** Deletes the blueprint's files and its descriptor on every machine. Returns false for null. Any player may do this. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	bool DeleteBlueprintDescriptor( UKRBlueprintDescriptor* blueprintDesc );

	/** Chooses the blueprint that the build gun takes up next. One that cannot be built, like null, clears the choice. It is shared by all players. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void SetActiveBlueprintHologramDescriptor( UKRBlueprintDescriptor* desc );
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	UKRBlueprintDescriptor* GetActiveBlueprintDescriptor() const { return mActiveBlueprintDescriptor; }

	/** Returns whether each recipe of the header is available, or builds a class of mIgnoreRecipeRequirements. */
	bool AreRecipeRequirementsMetForBlueprint( const FBlueprintHeader& header ) const;
	/** Tells each descriptor whether its recipe requirements are met. */
	void RefreshBlueprintRecipeRequirements();

	// --- Records and categories, in KRBlueprintSubsystem_Categories.cpp ---

	/** Copies the stored record of the header's blueprint, or makes a default one. */
	void FindOrAddBlueprintRecordFromHeader( const FBlueprintHeader& header, FBlueprintRecord& out_record ) const;
	/** Copies the stored record of the descriptor's blueprint. Leaves the result as it is if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void GetBlueprintRecordForDescriptor( UKRBlueprintDescriptor* descriptor, FBlueprintRecord& out_record ) const;

	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	void GetAllBlueprintCategories( TArray<UKRBlueprintCategory*>& out_categories ) const;
	/** Puts the categories into this order. On a client, sends it to the server. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void SetBlueprintCategories( const TArray<UKRBlueprintCategory*>& categories );

	/** Creates a category, and a record of it unless one of that name exists. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	UKRBlueprintCategory* CreateBlueprintCategory( FText categoryName, int32 iconID, float menuPriority );
	UKRBlueprintCategory* CreateBlueprintCategory( const FBlueprintCategoryRecord& record );
	/** Creates a sub-category without a parent. The blueprints that the record names are not added. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	UKRBlueprintSubCategory* CreateBlueprintSubCategory( const FBlueprintSubCategoryRecord& record );
	/** Replaces all categories by those of the records, and adds an undefined one if the records have none. */
	void CreateBlueprintCategoriesFromRecords();
	/** Returns the record with the category's name; appends one if there is none. */
	FBlueprintCategoryRecord& FindOrAddCategoryRecordForCategory( const UKRBlueprintCategory* category );

	/** Sets the record's category and sub-category to those whose records list its name, or to null. */
	void AssignCategoryAndSubcategoryToBlueprintRecord( FBlueprintRecord& record ) const;
	/** Sets them to those that list the record's blueprint now. A client that is still downloading it takes those of the records. */
	void AssignCurrentCategoryToBlueprintRecord( FBlueprintRecord& record ) const;
	/** Lists the descriptor in the record's sub-category, or in the undefined one. It must not be listed yet. */
	void FindSubcategoryAndAddBlueprintDescriptor( UKRBlueprintDescriptor* descriptor, const FBlueprintRecord& record );
	/** Removes the descriptor from every sub-category. */
	void RemoveBlueprintDescriptorFromSubCategory( UKRBlueprintDescriptor* descriptor );
	/** Lists all descriptors again, as the records say. The sub-categories must be empty. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void UpdateBlueprintCategoryPlacement();
	void RebuildCategoryRecordsFromDescriptors( TArray<FBlueprintCategoryRecord>& out_records ) const;

	/** Returns the sub-category of the blueprints that no record lists, and creates it if need be. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	UKRBlueprintSubCategory* GetSubCategoryForUndefined();
	/** Returns the category of that sub-category, or null if there is none yet. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	UKRBlueprintCategory* GetCategoryForUndefined() const;

	/** Finds where the descriptor is listed. Both results are null if it is not. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void GetBlueprintCategoryAndSubCategoryForDescriptor(
		UKRBlueprintDescriptor* descriptor, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const;
	// These two leave the results as they are if there is no such pair.
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void GetBlueprintCategoryAndSubCategoryByPrio(
		int32 categoryPrio, int32 subCategoryPrio, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const;
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void GetBlueprintCategoryAndSubCategoryByName(
		const FString& categoryName, const FString& subCategoryName, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const;

	// --- Files, in KRBlueprintSubsystem_Files.cpp and KRBlueprintSubsystem_Format.cpp ---
	// Paths are made from sanitised names, so no name leads out of the folder.

	/** Returns the folder of this session's blueprint files. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	FString GetSessionBlueprintPath() const;
	/** Removes what a file name cannot contain. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	static FString SanitizeBlueprintFileName( const FString& name );
	/** Does the same for the name of a folder, which cannot end in a '.' either. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	static FString SanitizeBlueprintFolderName( const FString& name );

	/** Reads the folder again, updates the existing descriptors and creates the missing ones. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void RefreshBlueprintsAndDescriptors();

	/** Returns the header that the last reading of the folder has found for this name, or null. */
	const FBlueprintHeader* FindCachedHeader( const FString& name ) const;
	/** Replaces the cached header of the same name, or adds it. */
	void UpdateCachedHeader( const FBlueprintHeader& header );

	/** Reads a blueprint file into mStoredBlueprintData. If it is missing or damaged, logs it, returns false and leaves the stored data as it is. */
	bool ReadBlueprintFromDisc( const FString& blueprintName );

	static bool SerializeBlueprintHeader( FArchive& ar, FBlueprintHeader& header );
	static bool SerializeBlueprintConfig( FArchive& ar, FBlueprintRecord& record );

	// --- Buildings, in KRBlueprintSubsystem_Buildings.cpp ---

	/**
	 * Writes the buildings to the files of a blueprint.
	 *
	 * @param origin the transform that the buildings are stored relative to.
	 * @param dimensions the dimensions of the designer, in cells.
	 * @param out_header the header of the new file.
	 * @return false if there are no buildings, there is no room for another blueprint or the file cannot be written. An existing file is then unchanged.
	 */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	bool WriteBlueprintToArchive( const FBlueprintRecord& record, const FTransform& origin, const TArray<AKRBuildable*>& buildables, FIntVector dimensions,
		FBlueprintHeader& out_header );
	/** Returns whether the session can take a blueprint of this name, because it has one of that name or fewer than it may have. */
	bool HasRoomForBlueprint( const FString& blueprintName ) const;

	/**
	 * Builds a blueprint, either in this world or, for a preview, in the blueprint world. A file that is missing or damaged builds nothing.
	 *
	 * In this world, all buildings begin play together at the end. In the blueprint world none does, and GetBlueprintWorldBuildables lists them until the
	 * next load, which destroys them.
	 *
	 * @param transform where the blueprint's origin lies.
	 * @param out_buildables receives the new buildings; with a designer, only those that stand in it.
	 * @param callback called with each building before any begins play; may be unbound.
	 * @param proxy groups the buildings; may be null.
	 */
	void LoadStoredBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, TArray<AKRBuildable*>& out_buildables,
		bool loadIntoBlueprintWorld = false, AKRBuildableBlueprintDesigner* designer = nullptr, APawn* instigator = nullptr,
		const TFunction<void( AKRBuildable* )>& callback = nullptr, AKRBlueprintProxy* proxy = nullptr );

	/** Receives the buildings of a blueprint that has been placed, after they have begun play. */
	using FOnBlueprintPlaced = TFunction<void( const TArray<AKRBuildable*>& )>;
	/**
	 * Builds a blueprint in this world as LoadStoredBlueprint does, but spreads the work over several frames if it has many buildings.
	 *
	 * The buildings appear and begin play together, when all exist. Until then nobody can hit, see or receive any of them. Who needs to find them calls
	 * FinishPlacements first.
	 *
	 * @param proxy groups the buildings.
	 * @param onPlaced called once, before this function returns or in a later frame.
	 * @return false if the file is missing or damaged. Nothing is built then, and onPlaced is not called.
	 */
	bool PlaceBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, AKRBuildableBlueprintDesigner* designer, APawn* instigator,
		const TFunction<void( AKRBuildable* )>& callback, AKRBlueprintProxy& proxy, const FOnBlueprintPlaced& onPlaced );
	/** Builds all that is left of the blueprints that have been placed. With an area, finishes only those whose bounds reach into it. */
	void FinishPlacements( const FBox& area = FBox( FVector( -UE_DOUBLE_BIG_NUMBER ), FVector( UE_DOUBLE_BIG_NUMBER ) ) );
	/** Calls the function when the blueprint of the proxy has been placed. Returns false, and does not call it, if that has happened already. */
	bool CallWhenPlaced( const AActor& proxy, const FOnBlueprintPlaced& onPlaced );

	/** Returns the buildings of the last load into the blueprint world. */
	const TArray<TObjectPtr<AKRBuildable>>& GetBlueprintWorldBuildables() const { return mBlueprintWorldBuildables; }

	/** Computes what it costs to build the buildings again, with their customization and the solid items in them. Each wire counts once. */
	void CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const;
	void CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FBlueprintItemAmount>& out_cost ) const;

	// --- Designers ---

	/** Returns the designer whose volume contains the location, or null. */
	AKRBuildableBlueprintDesigner* IsLocationInsideABlueprintDesigner( const FVector& location ) const;
	void AddBlueprintDesigner( AKRBuildableBlueprintDesigner* designer ) { mAllBlueprintDesigners.AddUnique( designer ); }
	void RemoveBlueprintDesigner( AKRBuildableBlueprintDesigner* designer ) { mAllBlueprintDesigners.Remove( designer ); }

	// --- Build effects, in KRBlueprintSubsystem_BuildEffects.cpp ---

	/** Hands a building, or a lightweight one, to the build effect of its blueprint. */
	void NotifyBuildableWithBlueprintBuildIDSet( AKRBuildable* buildable, int32 id );
	void NotifyRuntimeInstanceWithBlueprintBuildIDSet(
		int32 id, int32 runtimeDataIndex, TSubclassOf<AKRBuildable> buildableClass, UAbstractInstanceDataObject* instanceData );

	// --- Remote calls, in KRBlueprintSubsystem_Transfer.cpp ---

	/** Returns whether the texts of a client's record are not too long, and its colour consists of numbers. */
	static bool IsRecordFromClientAllowed( const FBlueprintRecord& record );
	/** Appends edits that a client has made. The next ticks send them to every machine. Edits of unknown blueprints are dropped. */
	void AddBlueprintRecordsFromClient( const TArray<FBlueprintRecord>& records );
	/** Replaces the category records by those of a client. */
	void SetCategoryRecordsFromClient( const TArray<FBlueprintCategoryRecord>& categoryRecords );

	/** Answers a client's request for the next chunk of a file. */
	void SendFileData( UKRBlueprintRemoteCallObject& client, const FString& fileName, int32 currentProgress );
	// The answers, as a client receives them.
	void ReceiveFileData( const TArray<uint8>& fileData );
	void ReceiveFinalFileData( const TArray<uint8>& fileData, const FBlueprintRecord& record );
	void ReceiveFileFailure( const FString& fileName );

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_DeleteBlueprintDescriptor( const FString& blueprintName );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_AddBlueprintBuildEffectData( const FBlueprintBuildEffectData& buildeffectData );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BroadcastBlueprintRecordChanges( const TArray<FBlueprintRecord>& records );

protected:
	/** The blueprint that was last written or read. */
	UPROPERTY()
	FBlueprintSaveData mStoredBlueprintData;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildable>> mBlueprintWorldBuildables;

public:
	/** Broadcast when a descriptor has been created or changed. */
	UPROPERTY( BlueprintAssignable, Category = "Blueprint" )
	FOnBlueprintDescriptorUpdated OnBlueprintDescriptorUpdated;

	/** The class of actor that materialises a placed blueprint. If it is null, the buildings appear without an effect. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TSubclassOf<AKRBuildEffectActor> mDefaultBuildEffectActor;

	/** The buildings that may not stand in a designer, with their subclasses. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TArray<TSubclassOf<AKRBuildable>> mBlacklistedDesignerBuildables;

	/** The buildings that a blueprint may contain although the players do not have their recipes. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TArray<TSubclassOf<AKRBuildable>> mIgnoreRecipeRequirements;

protected:
	/** The name of the undefined category and of its sub-category. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	FText mUndefinedCategoryDefaultName;

	/** Objects of these classes and their subclasses are never written to a blueprint. Exactly these classes are skipped when one is read. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TArray<TSubclassOf<UObject>> mBlacklistedBlueprintCollectClasses;

	/** In the order of their creation. */
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintDescriptor>> mAllBlueprintDescriptors;

	/** In menu order. */
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintCategory>> mAllBlueprintCategories;

	/** In the order of their creation. */
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintSubCategory>> mAllBlueprintSubCategories;

	/** What the configuration files say. */
	UPROPERTY()
	TArray<FBlueprintRecord> mBlueprintRecords;

	/** The layout of the menu: which blueprint is in which sub-category. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BlueprintCategoryRecords )
	TArray<FBlueprintCategoryRecord> mBlueprintCategoryRecords;

	/**
	 * Counts the layouts that players have set. A player who has changed his own menu hears of the server's layout in any case, also if that is the one
	 * which he has received before.
	 */
	UPROPERTY( ReplicatedUsing=OnRep_BlueprintCategoryRecords )
	int32 mNumCategoryChanges = 0;

	/** Edits that wait to be sent. */
	UPROPERTY()
	TArray<FBlueprintRecord> mBlueprintRecordsPendingNetSend;

	// In seconds.
	float mTimeSinceLastBlueprintRecordMulticast = 0.f;
	float mTimeSinceLastRecipeCheck = 0.f;

	/** The category records must be rebuilt from the categories. */
	bool mRecordDataIsDirty = false;
	/** The folder must be read again. */
	bool mBlueprintDescriptorsRequireRefresh = false;
	/** The blueprints whose files alone must be read again. */
	TSet<FString> mBlueprintsToRefresh;

	/** Null until the first preview. */
	UPROPERTY()
	TObjectPtr<UWorld> mBlueprintWorld;

	/** The headers of all blueprint files, as they were when the folder was last read. */
	UPROPERTY()
	TArray<FBlueprintHeader> mCachedHeaders;

	bool mHasInitialized = false;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mActiveBlueprintDescriptor;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableBlueprintDesigner>> mAllBlueprintDesigners;

	/** The files that the server has. */
	UPROPERTY( ReplicatedUsing=OnRep_ServerManifest )
	FBlueprintManifest mServerManifest;

	/** Effects that are announced and have not started. */
	UPROPERTY()
	TArray<FBlueprintBuildEffectData> mPendingBlueprintBuildEffects;
	/** Buildings that have arrived before their effect was announced. */
	UPROPERTY()
	TArray<FBlueprintBuildEffectData> mTemporaryBuildEffectData;

	/** The last id that was given to a build effect. */
	int32 mBlueprintBuildEffectID = 0;

	// The client's side of the transfer.
	/** The files that this client has. */
	UPROPERTY()
	FBlueprintManifest mClientManifest;
	bool mClientHasGeneratedInitialManifest = false;
	/** What this client still has to ask for, in this order. */
	UPROPERTY()
	TArray<FBlueprintNameAndHash> mMissingClientBlueprints;
	/** The blueprints whose record has come from the server since this client joined. It may have been edited before. */
	TSet<FString> mBlueprintsWithCurrentRecord;
	/** The file that is being downloaded, as far as it has arrived. */
	TArray<uint8> mFileTransferData;
	FString mPendingFileTransferName;
	/** Whether the record of that blueprint has been edited since the download began. The one that comes with the file may then be older. */
	bool mWasPendingRecordEdited = false;
	bool mHasActiveFileTransfer = false;
	bool mClientAwaitingResponse = false;

	/** The files that clients are downloading, by blueprint name. Server only. */
	TMap<FString, TArray<uint8>> mRawBlueprintFileData;

private:
	/** Does the work of Init, for which a client waits. */
	void ReadSessionBlueprints();

	/** The most bytes of a file that one call carries. */
	static constexpr int32 MaxChunkSize = 512;
	static constexpr int32 MaxCachedFiles = 64;
	/** The most blueprints of a session. Every player downloads all of them. */
	static constexpr int32 MaxBlueprints = 2000;
	/** The server ignores an edit with a longer description. */
	static constexpr int32 MaxDescriptionLength = 8192;

	// --- Categories, in KRBlueprintSubsystem_Categories.cpp ---

	FBlueprintCategoryRecord MakeUndefinedCategoryRecord() const;
	/** Lists the blueprints of categories that a player has removed in the undefined one, or the menu would no longer show them. */
	void ListUnlistedBlueprints();
	/** Adds the blueprints that this client has not downloaded yet, or the new layout would move them to the undefined category. */
	void AddNamesOfMissingBlueprints( TArray<FBlueprintCategoryRecord>& records ) const;
	/** Returns what the server takes over from a client's records. */
	TArray<FBlueprintCategoryRecord> LimitCategoryRecords( const TArray<FBlueprintCategoryRecord>& records ) const;

	// --- Files, in KRBlueprintSubsystem_Files.cpp. Each is written beside the old one, and replaces it when it is complete. ---

	/** Returns the name under which the blueprint is stored, which may differ in case, or the sanitised name if it has no files. */
	FString FindStoredName( const FString& blueprintName ) const;
	FString GetBlueprintFilePath( const FString& blueprintName, const TCHAR* extension ) const;
	bool LoadFileFromDisk( const FString& fileName, const TCHAR* extension, TArray<uint8>& out_bytes ) const;
	bool WriteFileToDisk( const FString& fileName, const TCHAR* extension, const TArray<uint8>& bytes ) const;
	/** Writes both files of the stored blueprint, and enters it in the manifest. Returns false if the buildings could not be written. */
	bool WriteBlueprintToDisk( const FBlueprintRecord& record );
	bool WriteBlueprintConfigToDisk( const FBlueprintRecord& record );
	/** Appends the headers of the folder's files. A file whose header does not read is left out. */
	void FindBlueprintHeaders( const FString& folder, TArray<FBlueprintHeader>& out_headers ) const;
	void EnumerateBlueprints();
	void EnumerateBlueprintConfigs();
	/** Reads a blueprint's configuration file into its record. */
	void ReadBlueprintConfigFromDisk( const FString& name );
	/** Updates the descriptor of a blueprint whose files were read, or creates it. */
	void RefreshDescriptor( const FBlueprintHeader& header );
	/** Reads the files of a single blueprint again. */
	void RefreshBlueprint( const FString& name );
	static FString ComputeBlueprintFileHash( const TArray<uint8>& bytes );

	// --- Transfer, in KRBlueprintSubsystem_Transfer.cpp ---

	static const FBlueprintNameAndHash* FindManifestEntry( const FBlueprintManifest& manifest, const FString& name );
	static void SetManifestEntry( FBlueprintManifest& manifest, const FString& name, const FString& hash );
	static void RemoveManifestEntry( FBlueprintManifest& manifest, const FString& name );
	void AddOrModifyEntryToServerManifest( const FString& name, const FString& hash ) { SetManifestEntry( mServerManifest, name, hash ); }
	/** Lists the files of this machine. */
	void GenerateManifest();
	/** Finds out what this client has to ask for. Does nothing on the server. */
	void GenerateClientServerManifestDiff();
	/** Asks for the next chunk, unless an answer is outstanding. */
	void RequestMissingBlueprints();
	void EndFileTransfer();
	void RemoveMissingBlueprint( const FString& name );
	/** Returns the file's bytes, or null if it cannot be read. */
	const TArray<uint8>* FindOrAddRawDataForFile( const FString& blueprintName );
	void RemoveRawDataForFile( const FString& blueprintName ) { mRawBlueprintFileData.Remove( blueprintName ); }

	/** Queues an edit to be sent. It replaces an older one of the same blueprint. */
	void AddPendingBlueprintRecord( const FBlueprintRecord& record );
	void SendBlueprintRecords( float deltaSeconds );
	/** Stores an edit on this machine, and shows it in the descriptor. */
	void ApplyBlueprintRecord( const FBlueprintRecord& record );

	/** Deletes the files and the descriptor on this machine. Returns false, and keeps the descriptor, if the blueprint file cannot be deleted. */
	bool DeleteBlueprintDescriptor_Internal( UKRBlueprintDescriptor* descriptor );
	void RemoveBlueprintDescriptor( UKRBlueprintDescriptor* descriptor );

	// --- Buildings, in KRBlueprintSubsystem_Buildings.cpp ---

	/** Appends what the customizations of the buildings cost. Each descriptor is paid through the first available recipe that unlocks it. */
	void CalculateBlueprintCustomizationCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const;
	/** Lists the buildings, and then everything that belongs to them. */
	void CollectObjects( const TArray<AKRBuildable*>& buildables, TArray<UObject*>& out_objects ) const;
	static void GatherRecipes( const TArray<AKRBuildable*>& buildables, FBlueprintHeader& out_header );
	/** Writes the objects of the buildings into the stored blueprint. */
	void WriteObjects( const FTransform& origin, const TArray<AKRBuildable*>& buildables );

	void CreateBlueprintWorld();
	/** Destroys the buildings of the last preview. */
	void ClearBlueprintWorld();
	/** Reads the descriptor's file into mStoredBlueprintData. Returns false if it has none that can be built. */
	bool ReadBlueprintOfDescriptor( const UKRBlueprintDescriptor* descriptor );

	/** Where and for whom the objects of a blueprint are created. */
	struct FBlueprintTarget;
	/** Tells the objects that they have their values, and prepares the buildings among them. In this world, lets all begin play. */
	void TakeInObjects(
		const TArray<UObject*>& objects, const FBlueprintHeader& header, const FBlueprintTarget& target, TArray<AKRBuildable*>& out_buildables );

	/** A blueprint that has been placed and is not complete yet. */
	struct FBlueprintPlacement;
	/** In the order in which they were placed. */
	TArray<TSharedPtr<FBlueprintPlacement>> mPlacements;
	/** Does a frame's share of the work on the first of them. */
	void ContinuePlacements();
	/** Lets the buildings appear. Returns false if there are none, because their data is damaged. */
	bool FinishPlacement( FBlueprintPlacement& placement );

	/** The hash of the file that mStoredBlueprintData was read from; empty if it was written. */
	FString mStoredBlueprintHash;
	/** The hashes of the files whose objects have all been created at least once, so that their data is known not to be damaged. */
	TSet<FString> mSoundFiles;

	// --- Build effects, in KRBlueprintSubsystem_BuildEffects.cpp ---

	/** Returns the effect with this id, announced or not. */
	FBlueprintBuildEffectData& FindOrAddBuildEffect( int32 id );
	/** Lists the hidden buildings that have begun play before this client had the subsystem. */
	void FindBuildingsThatAwaitEffects();
	/** Starts the effects whose buildings have all arrived, or that have waited too long. */
	void StartBuildEffects( float deltaSeconds );
	void StartBuildEffect( const FBlueprintBuildEffectData& effect );

	// --- The session ---

	/** Copies the blueprints into the folder of the new name. The old one stays, because older saves have the old name. */
	UFUNCTION()
	void OnSessionNameChanged( const FString& sessionName );
	static void CopyMissingFiles( const FString& fromFolder, const FString& toFolder );
	FString mSessionFolder;

	UFUNCTION()
	void OnRep_BlueprintCategoryRecords();
	UFUNCTION()
	void OnRep_ServerManifest();
};
