#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRBlueprintHologram.generated.h"

class AKRBlueprintProxy;
class AKRBlueprintHologram;
class UKRBlueprintDescriptor;
class USplineComponent;

/** Adds the preview of one building below a component of the hologram. */
DECLARE_DELEGATE_ThreeParams( FBuildableVisualizer, AKRBlueprintHologram* /* hologram */, AKRBuildable* /* buildable */, USceneComponent* /* parent */ );

/**
 * The preview of a whole blueprint.
 *
 * It loads the blueprint's file into the blueprint world, and copies the meshes and clearance boxes of the buildings there. So the blueprint is tested
 * for clearance like one building, and none of its buildings exists in this world before it is built. The horizontal middle of its bounds lies on the
 * hologram's origin, and its floor at the height of that. The server's hologram does all this too, and its clearance decides.
 */
UCLASS()
class TESSELLARIS_API AKRBlueprintHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRBlueprintHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	int32 GetRotationStep() const override;
	/** Returns the cost that the blueprint's file states. */
	TArray<FItemAmount> GetCost( bool includeChildren ) const override;
	/**
	 * Builds the blueprint, appends its buildings to out_children and returns the proxy that groups them. Returns null if its file cannot be read.
	 *
	 * The buildings of a large blueprint follow in later frames. They are not in out_children, and the proxy begins play after them; see
	 * AKRBlueprintSubsystem::CallWhenPlaced.
	 */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	bool CanSpawnPendingConstructionHologram() const override { return false; }

	// AKRBuildableHologram
	/** Only placed blueprints give guidelines. */
	bool ShouldActorBeConsideredForGuidelines( AActor* actor ) const override;

	/** Sets the blueprint. Call it before the spawn is finished. */
	void SetBlueprintDescriptor( UKRBlueprintDescriptor* descriptor );
	UKRBlueprintDescriptor* GetBlueprintDescriptor() const { return mBlueprintDescriptor; }

	/** Returns whether the hologram is in the mode in which it snaps to other blueprints. */
	bool ShouldBuildGunHitProxies() const { return IsCurrentBuildMode( mBlueprintSnapBuildMode ); }

	/** Returns the bounds of the blueprint, relative to the hologram. */
	const FBox& GetBlueprintBounds() const { return mBlueprintBounds; }

	// --- Visualizers. Mods register them for buildings that a copy of the class's components does not look like. ---

	/** Sets the visualizer of a class and of those subclasses that have none of their own. AKRBuildable itself cannot have one. */
	static void RegisterCustomBuildableVisualization( TSubclassOf<AKRBuildable> buildableClass, const FBuildableVisualizer& visualizer );
	/** Finds the visualizer of a class or of its nearest parent that has one. */
	static bool FindCustomVisualizer( TSubclassOf<AKRBuildable> buildableClass, FBuildableVisualizer& out_visualizer );

protected:
	/** Also refuses a blueprint that lies partly inside a designer. */
	void CheckValidPlacement() override;
	bool IsAlreadyBuilt() const override;
	/** Copies a mesh or a spline of a building. The copy of a mesh comes with a second one, which only marks its outline. */
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;
	/** No single building can be the same as a blueprint. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override { return false; }

private:
	UFUNCTION()
	void OnRep_BlueprintDescName();
	/**
	 * Shows the blueprint anew when it has been saved again, or when this client has just received it. Without this, the server would test the clearance of
	 * the old buildings and build the new ones.
	 */
	UFUNCTION()
	void OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor );

	// --- Showing the blueprint ---

	/** Shows the blueprint's buildings, bounds and direction. */
	void ShowBlueprint();
	/** Reads the buildings of the blueprint, and adds their previews and their clearance boxes. */
	void LoadBlueprintToOtherWorld();
	/** Returns the bounds of all clearance boxes, with sides on a grid and the floor at height 0. */
	FBox CalculateSnappedBounds() const;
	/** Moves the copied buildings, their clearance boxes and the bounds, so that the middle of the bounds lies on the hologram's origin. */
	void AlignBuildableRootWithBounds();
	void PlaceDirectionIndicator();

	void DuplicateMeshComponentsFromBuildableArray( const TArray<TObjectPtr<AKRBuildable>>& buildables );
	/** Adds the preview of a building whose shape its class does not tell. Returns false for any other. */
	bool AddPreviewOfShapedBuilding( AKRBuildable& building, USceneComponent& parent );
	void AddPreviewOfClass( AKRBuildable& building, USceneComponent& parent );
	USplineComponent* CopySpline( USceneComponent* attachParent, USplineComponent* splineTemplate, const FName& componentName, const FName& attachSocketName );
	void CreateConnectionRepresentations( const TArray<TObjectPtr<AKRBuildable>>& buildables );

	// --- Placement ---

	void SnapToProxy( AKRBlueprintProxy& proxy, const FHitResult& hitResult );
	void SnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	void SnapToWallFace( AKRBuildableWall& wall, const FHitResult& hitResult );
	/** Moves the hologram beside a blueprint that it would otherwise overlap or that it has lined up with. */
	void SlideAlongProxy( AKRBlueprintProxy& proxy, const FHitResult& hitResult );
	AKRBlueprintProxy* FindOverlappedProxy() const;
	AKRBlueprintProxy* FindObstructingGuidelineProxy() const;

	/** Returns half the size of the bounds along a direction in the frame of the hologram. */
	double GetHalfSizeAlong( const FVector& localDirection ) const;
	double GetHeight() const { return mBlueprintBounds.GetSize().Z; }

	/** The building whose components are being copied, or null. */
	UPROPERTY()
	TObjectPtr<AKRBuildable> mCurrentDuplicatingBuildable;

	/** The component that stands for each building of the blueprint world. */
	UPROPERTY()
	TMap<TObjectPtr<AKRBuildable>, TObjectPtr<USceneComponent>> mBuildableToNewRoot;

	UPROPERTY()
	TMap<TObjectPtr<AKRBuildable>, TObjectPtr<USplineComponent>> mBlueprintWorldSplineToHoloSpline;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mBlueprintDescriptor;

	/** The name by which the other players find the descriptor. */
	UPROPERTY( ReplicatedUsing=OnRep_BlueprintDescName )
	FString mBlueprintDescName;

	/** The mode in which the hologram snaps to placed blueprints. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBlueprintSnapBuildMode;

	/** The blueprint that the hologram is snapped to in this frame. */
	UPROPERTY()
	TObjectPtr<AKRBlueprintProxy> mSnappedProxy;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mBlueprintBoundsMesh;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mBlueprintDirectionMesh;

	FBox mBlueprintBounds = FBox( ForceInit );

	/** By how much the copied buildings were moved to the middle. */
	FVector mBuildableRootOffset = FVector::ZeroVector;
};
