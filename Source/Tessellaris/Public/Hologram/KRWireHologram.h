#pragma once

#include "Buildables/KRBuildableWire.h"
#include "Hologram/KRBuildableHologram.h"
#include "Power/KRPowerConnectionComponent.h"

#include "KRWireHologram.generated.h"

class AKRPowerPoleHologram;
class AKRPowerPoleWallHologram;
class UKRCircuit;

/**
 * The preview of a wire. The first press fixes its start and the second builds it; aimed at a wire of another class, one press replaces that wire.
 *
 * Where the end finds no connection, the wire brings an automatic pole, which is a child hologram. A pole that splits a line has two wire
 * holograms as its own children, and sets their ends itself.
 */
UCLASS()
class TESSELLARIS_API AKRWireHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRWireHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;

	// AKRHologram
	float GetBuildGunRangeOverride_Implementation() const override;
	bool TryUpgrade( const FHitResult& hitResult ) override;
	/** Only the automatic wall pole snaps. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	void OnInvalidHitResult() override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	AActor* GetUpgradedActor() const override { return mUpgradeTarget; }
	/** The automatic pole is built first, so that the wire is connected only once, and never to a hologram. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	int32 GetBaseCostMultiplier() const override;
	bool CanNudgeHologram() const override { return false; }
	AKRHologram* GetNudgeHologramTarget() override { return mActivePoleHologram; }
	bool ShouldBuildGunHitWireMeshes() const override { return mCurrentConnection == 0; }
	void PostConstructMessageDeserialization() override;

	/** Slot 0 is the start and slot 1 the end. Any other slot is empty and cannot be set. */
	UKRCircuitConnectionComponent* GetConnection( int32 index ) const;
	void SetConnection( int32 index, UKRCircuitConnectionComponent* connection );

	/** Returns the distance between the two ends; 0 unless both are set. */
	float GetLength() const;

	/** Returns whether at least one end is a tower connection. */
	UFUNCTION( BlueprintPure, Category = "Wire" )
	bool IsPowerTowerWire() const;

	UFUNCTION( BlueprintPure, Category = "Wire" )
	AKRBuildableHologram* GetActiveAutomaticPoleHologram() const { return mActivePoleHologram; }

	/** Returns the segments of the preview. Those that are not in use have a hidden mesh. */
	const TArray<FWireInstance>& GetWireInstances() const { return mWireInstances; }

	/** Returns the actor's connection that suits the filters and is nearest to the location, after its distance bias; null if there is none. */
	static UKRCircuitConnectionComponent* FindOverlappingCircuitConnectionComponent( const FVector& location, const AActor* actor,
		const UKRCircuitConnectionComponent* ignoredConnection, TSubclassOf<UKRCircuit> circuitType, EPowerConnectionType connectionType );

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	bool AreConstructMessageValuesValid() const override;
	void LimitConstructMessageValues() override;
	/** Also checks the two ends, which are final only once the target is known. */
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	void CheckClearance( const FVector& locationOffset ) override {}
	void CheckValidPlacement() override;

	// AKRBuildableHologram
	/** Wires may begin at the same place. CheckValidPlacement refuses a second one between the same ends. */
	bool HasShapeOf( AActor& building ) const override { return false; }
	bool ShouldActorBeConsideredForGuidelines( AActor* actor ) const override;
	void CheckBlueprintCommingling() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Tells content that an automatic pole has appeared or gone. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Wire" )
	void OnAutomaticPoleDisableToggle( bool disabled );

private:
	// --- Placement ---

	/** Puts the connection under the aim, or null, into the slot that is being placed. Returns where the free end goes. */
	FVector AimAtConnection( const FHitResult& hitResult );
	/** Returns whether a wire or a hidden connection joins the start to this connection. */
	bool IsStartLinkedTo( UKRCircuitConnectionComponent& connection ) const;
	/** Empties the slot that is being placed. */
	void ClearCurrentConnection();

	/** Returns the actor if it is a wire that this hologram can replace, else null. */
	AKRBuildableWire* AsUpgradeTarget( AActor* actor ) const;
	/** Fills both slots with the ends of a wire, or empties them for null. */
	void TakeEndsOf( const AKRBuildableWire* wire );
	void SetUpgradeTarget( AKRBuildableWire* wire );

	// --- Automatic poles ---

	void SpawnAutomaticPoles();
	/** These spawn a disabled child, unless it exists or the recipe has no such hologram. startPole is null if the wire starts at no pole. */
	void SpawnPole( TSubclassOf<UKRRecipe> recipe, const AActor* startPole );
	void SpawnWallPole( TSubclassOf<UKRRecipe> recipe );

	/** Stands the free-standing pole at the aim and ends the wire on it. Returns where the end goes. */
	FVector PlaceAutomaticPole( const FHitResult& hitResult );
	/** Enables one of the two poles, or neither for null. */
	void SetActiveAutomaticPoleHologram( AKRBuildableHologram* pole );
	/** Returns the pole's first connection of the start's type; null if there is none, or if the start is no power connection. */
	UKRPowerConnectionComponent* FindConnectionMatchingStart( const AActor& pole ) const;

	// --- Checks ---

	void CheckValidSnap();
	void CheckLength();
	/** Returns whether a wire may be built between the two ends that a message has named. */
	bool AreSentEndsValid() const;

	// --- Looks ---

	/** Shows these segments, reusing the meshes of the present ones, and hides the meshes that are left over. */
	void ShowSegments( const TArray<FWireInstance>& segments );
	void ShowSegmentsBetweenEnds();
	void UpdateWireMeshes();
	UStaticMeshComponent* CreateNewWireMesh();

	/** Returns the builder if that is the player at this machine, else null. */
	AKRCharacterPlayer* GetLocalBuilder() const;
	void StartLookAtBuilding( UKRCircuitConnectionComponent& connection );
	void StartLookAtTooManyConnectionsBuilding( UKRCircuitConnectionComponent& connection );
	/** Ends the feedback that this hologram has started. The feedback of another hologram on the same building stays. */
	void StopLookAtBuilding();

	// These three are copied from the wire's class.
	float mMaxLength = 0.f;
	float mMaxPowerTowerLength = 0.f;
	float mLengthPerCost = 0.f;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRCircuitConnectionComponent> mConnections[ 2 ];

	/** The two automatic poles. They are spawned at the first press, and enabled only while they are in use. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRPowerPoleHologram> mPowerPole;

	UPROPERTY( Replicated )
	TObjectPtr<AKRPowerPoleWallHologram> mPowerPoleWall;

	/** The automatic pole in use and its snap connection, or null. */
	UPROPERTY()
	TObjectPtr<AKRBuildableHologram> mActivePoleHologram;

	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mActiveSnapConnection;

	/** The automatic pole of a wire that does not start at a pole of that kind. */
	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	TSubclassOf<UKRRecipe> mDefaultPowerPoleRecipe;

	UPROPERTY()
	TSubclassOf<UKRCircuit> mCircuitType;

	UPROPERTY( EditDefaultsOnly, Category = "Wire" )
	TSubclassOf<UKRRecipe> mDefaultPowerPoleWallRecipe;

	/** Whether the default recipes are unlocked. They also decide for a pole that is made from the start pole's recipe. */
	bool mIsPowerPoleWallRecipeAvailable = false;
	bool mIsPowerPoleRecipeAvailable = false;

	/** Zero until the start is fixed. */
	UPROPERTY( Replicated )
	FVector mStartLocation = FVector::ZeroVector;

	/** The slot that is being placed, 0 or 1. */
	UPROPERTY( Replicated, CustomSerialization )
	int32 mCurrentConnection = 0;

	UPROPERTY()
	TArray<FWireInstance> mWireInstances;

	UPROPERTY()
	TObjectPtr<AKRBuildableWire> mUpgradeTarget;

	/** The building that shows the feedback. Only the hologram in the local player's hand has one. */
	TWeakObjectPtr<AKRBuildable> mLookedAtBuilding;
};
