#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Inventory/ItemAmount.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBuildableTradingPost.generated.h"

class AKRBuildableCalendar;
class AKRBuildableGenerator;
class AKRBuildableHubTerminal;
class AKRSchematicManager;
class UKRRecipe;

/**
 * The HUB: the first building of a world, which grows with the tutorial.
 *
 * Its hologram builds the terminal, the work bench, the storage and the generators with it, and the server spawns the other children. The level
 * of AKRTutorialIntroManager decides on every machine which children show. All children but the calendar and the mini-game must implement
 * IKRTradingPostIntegratedBuildable. Dismantling any child dismantles the HUB with all of them.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTradingPost : public AKRBuildableFactory, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRBuildableTradingPost( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;

	/** Called whenever the level is set. The native body ignores both arguments and shows the children by the tutorial manager's level. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Trading Post" )
	void OnTradingPostUpgraded( int32 level, bool suppressBuildEffects );

	// IKRActorRepresentationInterface
	bool UpdateRepresentation() override { return false; }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	FText GetActorRepresentationText() override { return mRepresentationText; }
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Hub; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return EFogOfWarRevealType::FOWRT_Static; }
	float GetActorFogOfWarRevealRadius() override { return 80000.f; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

	/** Returns the level that the tutorial manager holds; 0 without one. */
	UFUNCTION( BlueprintPure, Category = "Trading Post" )
	int32 GetTradingPostLevel() const;
	UFUNCTION( BlueprintPure, Category = "Trading Post" )
	bool IsTradingPostComplete() const;

	/** Returns null while the game state has no schematic manager. */
	AKRSchematicManager* GetSchematicManager();

	// --- Children ---

	/** Spawns the locker and the restroom, unless they exist. Does nothing on a client. */
	void SpawnTransientSubBuildings();
	/** Spawns the calendar and the mini-game of the running event, unless they exist. Does nothing on a client. */
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void TryAddEventSubBuildings();
	/** Makes the HUB the parent of all its children, so that dismantling one of them dismantles the HUB. */
	void SetupSubBuildingsDismantleRedirect();

	/** Returns the level from which a generator shows, also for an index beyond mGeneratorVisibilityLevels. */
	int32 GetGeneratorVisibilityLevel( int32 index ) const;

	// These return whether the current level shows the child.
	bool GetGeneratorVisibility( int32 index ) const { return GetTradingPostLevel() >= GetGeneratorVisibilityLevel( index ); }
	bool GetStorageVisibility() const { return GetTradingPostLevel() >= mStorageVisibilityLevel; }
	bool GetLockerVisibility() const { return GetTradingPostLevel() >= mLockerVisibilityLevel; }
	bool GetMiniGameAndCalendarVisibility() const { return GetTradingPostLevel() >= mMiniGameAndCalendarVisibilityLevel; }
	bool GetPottyVisibility() const { return GetLockerVisibility(); }

	/** Runs all the updates below. Does nothing before the HUB has begun play. */
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void UpdateSubBuildingsVisibility();

	// These show or hide one kind of child. They skip a child that is missing or has not begun play.
	void UpdateTerminalAndWorkbenchVisibility();
	void UpdateStorageVisibility();
	void UpdateGeneratorVisibility();
	void UpdateLockerVisibility();
	void UpdateMiniGameAndCalendarVisibility();
	void UpdatePottyVisibility();

	// --- The children, and what the hologram builds them from ---

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<UKRRecipe> mDefaultGeneratorRecipe;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Generators )
	TArray<TObjectPtr<AKRBuildableGenerator>> mGenerators;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<UKRRecipe> mDefaultStorageRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<UKRRecipe> mDefaultHubTerminalRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<UKRRecipe> mDefaultWorkBenchRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<AKRBuildable> mLockerBuildableClass;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TSubclassOf<AKRBuildable> mRestroomClass;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Storage )
	TObjectPtr<AKRBuildable> mStorage;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_HubTerminalOrWorkBench )
	TObjectPtr<AKRBuildableHubTerminal> mHubTerminal;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_HubTerminalOrWorkBench )
	TObjectPtr<AKRBuildable> mWorkBench;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Locker )
	TObjectPtr<AKRBuildable> mLocker;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Potty )
	TObjectPtr<AKRBuildable> mRestroom;

	UPROPERTY( ReplicatedUsing=OnRep_Calendar )
	TObjectPtr<AKRBuildableCalendar> mCalendar;

	UPROPERTY( ReplicatedUsing=OnRep_MiniGame )
	TObjectPtr<AKRBuildable> mMiniGame;

	/** The level from which each generator shows. Generators beyond the list use its last entry, and an empty list counts as level 0. */
	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TArray<int32> mGeneratorVisibilityLevels;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	int32 mStorageInventorySize = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	int32 mStorageVisibilityLevel = 0;

	/** The level from which the locker and the restroom show. */
	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	int32 mLockerVisibilityLevel = 3;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	int32 mMiniGameAndCalendarVisibilityLevel = 4;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	float mSpawningGroundZOffset = 5.f;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	float mGroundSearchZDistance = 250.f;

	/** The cache of GetSchematicManager. */
	UPROPERTY()
	TObjectPtr<AKRSchematicManager> mSchematicManager;

	UPROPERTY( EditDefaultsOnly, Category = "Trading Post" )
	TArray<FItemAmount> mDefaultResources;

	// --- Where the children stand ---

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mGenerator1Location;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mGenerator2Location;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mStorageLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mHubTerminalLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mWorkBenchLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mCalendarLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mMiniGameLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mCharacterCustomizationLocation;

	UPROPERTY( VisibleAnywhere, Category = "Trading Post" )
	TObjectPtr<USceneComponent> mRestroomLocation;

protected:
	/** Applies the level once the tutorial manager can be asked for it. */
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnSubsystemsAvailable();

	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_Generators();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_Storage();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_HubTerminalOrWorkBench();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_Locker();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_Potty();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_Calendar();
	UFUNCTION( BlueprintCallable, Category = "Trading Post" )
	void OnRep_MiniGame();

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FText mRepresentationText;

private:
	/** Spawns a child at a location component and stores it before it begins play. Does nothing if the child exists, or without a class or a location. */
	template<class T> void SpawnMissingChild( TObjectPtr<T>& out_child, TSubclassOf<T> childClass, const USceneComponent* location );

	/** Redirects the dismantling of a child, which may be null, to the HUB. */
	void Adopt( AKRBuildable* child );
	/** Raises UpdateBuildableVisibility on a child that is in play. */
	void TellVisibility( AKRBuildable* child, bool isVisible ) const;
	/** Shows or hides a child that the hologram has built, unless its build effect is playing, and tells it. */
	void UpdateConstructedChild( AKRBuildable* child, bool isVisible ) const;
};
