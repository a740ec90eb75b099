#pragma once

#include "Blueprints/KRBlueprintTypes.h"
#include "Buildables/KRBuildable.h"
#include "KRBuildableBlueprintDesigner.generated.h"

class AKRBuildableStorage;
class UBoxComponent;
class UInstancedStaticMeshComponent;
class UKRBlueprintDescriptor;
class UKRColoredInstanceMeshProxy;
class UKRInventoryComponent;

/** The outcome of a request to load a blueprint into a designer. */
UENUM( BlueprintType )
enum class EBlueprintDesignerLoadResult : uint8
{
	BDLR_Success,
	BDLR_InvalidDescriptor,
	BDLR_CannotAfford,
	BDLR_MissingFile,
	BDLR_MissingRecipes,
	BDLR_IncorrectDimensions,
	BDLR_Undefined,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRecordDataChanged, const FBlueprintRecord&, recordData );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBlueprintCostChanged, const TArray<FItemAmount>&, cost );

/** Buildings would be left behind in the designer that the player wants to dismantle. */
UCLASS()
class TESSELLARIS_API UKRDDBuildablesInsideBlueprintDesigner : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDBuildablesInsideBlueprintDesigner()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "BuildablesInsideBlueprintDesigner", "Clear the blueprint designer first." );
	}
};

/**
 * A platform on which players build the contents of a factory blueprint. Buildings inside it do not run.
 *
 * The design volume is a box on the floor of the platform. The middle of its base is the origin of the blueprint, which lies OriginHeight above the
 * designer's own. The designer's hologram builds a storage container with it, which pays for the blueprints that are loaded and takes the refunds.
 * Everything that changes the contents runs on the server; clients see the contents, the record and the cost.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableBlueprintDesigner : public AKRBuildable
{
	GENERATED_BODY()

public:
	/** The edge of one cell of the design volume. */
	static constexpr double CellSize = 800.0;

	/** How far above the designer's origin that of the blueprint lies. */
	static constexpr double OriginHeight = 100.0;

	AKRBuildableBlueprintDesigner( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	/** Returns whether nothing stands in the designer any more, so that a request for the designer and all its contents takes the designer last. */
	bool CanDismantle_Implementation() const override;
	bool SupportsDismantleDisqualifiers_Implementation() const override { return true; }
	virtual void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;
	void GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void OnBuildEffectFinished() override;

	// --- The design volume ---

	/** Returns the size of the design volume, in cells. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	FIntVector GetBlueprintDimensions() const { return mDimensions; }
	FVector GetBlueprintDesignerSize() const { return FVector( mDimensions ) * CellSize; }

	/** Returns the origin of the blueprint in the designer. */
	FTransform GetOffsetTransform() const;

	/** Returns the box of the platform, on whose top the buildings stand. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	UBoxComponent* GetCollisionComponent() const { return mCollisionComponent; }

	/** Returns how far the top of that box lies above the designer's origin. */
	float GetFloorHeight() const;

	/** Returns whether a location lies in the design volume, or within ten centimetres of it. */
	bool IsLocationInsideDesigner( const FVector& location ) const;

	/**
	 * Return whether a place lies on the edge of the design volume, where pieces such as walls may reach through its bounds. The first ignores the height
	 * at the edges, and also accepts the floor. The edges are those of a square with the diagonal of the floor.
	 */
	bool IsTransformOnPerimeterOfDesigner( const FTransform& transform ) const;
	bool IsLocationOnPerimeterOfDesigner( const FVector& location ) const;

	/** Appends the clearance boxes that wall in the design volume, and one that keeps a margin around the platform. */
	void GenerateIntersectionBoxes();

	/** Return the clearance box that keeps a margin around the platform, and one that fills the design volume. The hologram uses both. */
	FKRClearanceData MakeMarginClearance() const;
	FKRClearanceData MakeVolumeClearance() const;

	/** Gives the component one instance for each cell on the floor and on the ceiling of a volume of this size. */
	void BuildTiledMeshes( UInstancedStaticMeshComponent* component, const FIntVector& dimensions ) const;

	// --- The contents ---

	/** A building was built in the designer. Call it before the building begins play. */
	void OnBuildableConstructedInsideDesigner( AKRBuildable* buildable );
	/** The customization of a building has changed. */
	void OnBuildableChangedInsideDesigner( AKRBuildable* buildable );
	/** A building in the designer has ended play. */
	void OnBuildableDismantledInsideDesigner( AKRBuildable* buildable );

	const TArray<TObjectPtr<AKRBuildable>>& GetBuildablesInBlueprintDesigner() const { return mBuildables; }

	/** Appends the buildings that overlap the box of the platform. */
	void GatherBuildables( TArray<AKRBuildable*>& out_buildables ) const;

	/** Returns what building the contents once costs. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	TArray<FItemAmount> GetItemCost() const { return mCurrentCost; }

	void OnBuildingsChanged();
	/** Updates the cost and broadcasts it. Server only. */
	void RecalculateBlueprintCost();
	/** Appends the cost of the contents. Does nothing on a client. */
	void CalculateBlueprintCost( TArray<FItemAmount>& out_cost ) const;

	// --- Saving, loading and clearing, in KRBuildableBlueprintDesigner_Contents.cpp. A client sends the request to the server. ---

	/** Saves the contents as a blueprint with the name, the looks and the category of the record. An existing blueprint of that name is replaced. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Designer" )
	void SaveBlueprint( FBlueprintRecord blueprintRecord, AKRPlayerController* controller );

	/** Replaces the contents by those of a blueprint, which the storage and the player pay for. On a failure nothing changes. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Designer" )
	EBlueprintDesignerLoadResult LoadBlueprintIntoDesigner( UKRBlueprintDescriptor* blueprintDesc, AKRPlayerController* controller );

	/** Dismantles the contents. The refund goes to the storage, then to the player, and the rest into a crate. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Designer" )
	void DismantleCurrentBuildables( AKRPlayerController* controller );

	/** Returns whether the storage, the inventory and the central storage together hold the cost of a blueprint. */
	bool CanAffordToLoad( UKRBlueprintDescriptor* blueprintDesc, UKRInventoryComponent* inventory ) const;
	/** Takes that cost, first from the storage and then from the player. Takes nothing if he builds for free. */
	void RemoveCostToLoad( UKRBlueprintDescriptor* blueprintDesc, AKRCharacterPlayer* character );
	/** Replaces out_refund by what dismantling the contents gives back. */
	void GetCurrentBuildablesDismantleRefund( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const;

	/** Returns the record of the blueprint that is being edited. Its name is empty if there is none. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	FBlueprintRecord GetCurrentBlueprintRecord() const;
	/** Returns its descriptor. On a client that is null until the blueprint's file has arrived. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	UKRBlueprintDescriptor* GetCurrentDescriptor() const;
	UFUNCTION( BlueprintPure, Category = "Blueprint Designer" )
	bool IsEdittingExistingBlueprint() const { return !mCurrentRecordData.BlueprintName.IsEmpty(); }

	/** Broadcast when the record has changed. */
	UPROPERTY( BlueprintAssignable, Category = "Blueprint Designer" )
	FOnRecordDataChanged OnRecordDataChanged;

	// --- The storage ---

	AKRBuildableStorage* GetStorage() const { return mStorage; }
	/** Makes a container the storage of the designer, and a part of it. */
	void SetStorage( AKRBuildableStorage* storage );

	/** Returns the inventory of the first player who has the designer's screen open, or null. */
	UKRInventoryComponent* GetInteractingPlayerInventory() const;

	/** The recipe of the container that the designer's hologram builds with it. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TSubclassOf<UKRRecipe> mDefaultStorageRecipe;

	/** Broadcast when the cost of the contents has changed. */
	UPROPERTY( BlueprintAssignable, Category = "Blueprint Designer" )
	FOnBlueprintCostChanged OnBlueprintCostChanged;

private:
	UFUNCTION()
	void OnRep_Storage();
	UFUNCTION()
	void OnRep_CostChanged() { OnBlueprintCostChanged.Broadcast( mCurrentCost ); }
	UFUNCTION()
	void OnRep_RecordData() { OnRecordDataChanged.Broadcast( GetCurrentBlueprintRecord() ); }

	/** Makes a blueprint the one that is being edited; null for none. */
	void SetCurrentBlueprint( const UKRBlueprintDescriptor* blueprintDesc );
	/** Takes over what players have changed of that blueprint in the menu, or saving it again would undo it. Called on the server only. */
	UFUNCTION()
	void OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* blueprintDescriptor );

	/** Calls OnBuildingsChanged in the next frame, however often it is asked to. */
	void ScheduleBuildingsChanged();

	void ShowFloorTiles();
	void SetFloorMesh();
	TArray<FVector, TInlineAllocator<4>> GetOutlineCorners( const FVector& centre, const FVector& forward ) const;

	/** Returns whether an entry of mBuildables still stands. A dismantled building stays in the list until it has dissolved. */
	static bool IsStandingInside( const AKRBuildable* buildable );

	/** The box of the platform. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<UBoxComponent> mCollisionComponent;

	/** Shows the design volume. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<UStaticMeshComponent> mDesignerBoxMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mTerminalMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<UInstancedStaticMeshComponent> mFloorMeshComponent;

	/** Where a crate with the refunds that fit nowhere is spawned. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<USceneComponent> mRefundLocationComponent;

	/** The mesh of the floor of one cell. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<UStaticMesh> mFloorMeshTile;

	// Content places the terminal with these two.
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Blueprint Designer", meta = ( AllowPrivateAccess = "true" ) )
	float mTerminalDistanceFromEdge = 0.f;
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Blueprint Designer", meta = ( AllowPrivateAccess = "true" ) )
	float mTerminalHalfDepth = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	FIntVector mDimensions = FIntVector( 8, 8, 8 );

	/** Derived from the contents again after a load. */
	UPROPERTY( ReplicatedUsing=OnRep_CostChanged )
	TArray<FItemAmount> mCurrentCost;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Storage )
	TObjectPtr<AKRBuildableStorage> mStorage;

	UPROPERTY( EditDefaultsOnly, Category = "Blueprint Designer" )
	TObjectPtr<USceneComponent> mStorageLocation;

	/** The buildings inside the designer, in the order in which they were built. */
	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRBuildable>> mBuildables;

	/** Without its categories. Each machine has category objects of its own, and exchanges them when the menu changes. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_RecordData )
	FBlueprintRecord mCurrentRecordData;

	bool mHasScheduledBuildingsChanged = false;

	/** Set while all buildings are dismantled at once. */
	bool mIsDismantlingAll = false;
};
