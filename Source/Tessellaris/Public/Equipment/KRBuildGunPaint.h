#pragma once

#include "Equipment/KRBuildGunState.h"
#include "Factory/KRFactoryCustomization.h"
#include "Inventory/ItemAmount.h"

#include "KRBuildGunPaint.generated.h"

class UActorComponent;
class UKRConstructDisqualifier;
class UMeshComponent;
class USceneComponent;
struct FInputActionValue;

/** What one shot of the paint state covers. Only EPM_Single paints. */
UENUM( BlueprintType )
enum class EPaintMode : uint8
{
	EPM_Single,
	EPM_Area,
	EPM_Type,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCustomizeFilterChanged, TSubclassOf<AActor>, actorClass, TSubclassOf<UKRItemDescriptor>, descriptor );

/**
 * The state in which the build gun applies a customization: a swatch, a pattern, a skin, or a material, which exchanges a building for a variant.
 *
 * Nothing of it replicates. The server learns of the player's choices through remote calls, judges its own trace, and paints what that has hit.
 * The choices outlast the state, but the class filter does not.
 */
UCLASS()
class TESSELLARIS_API UKRBuildGunStatePaint : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	// UKRBuildGunState
	void BeginState_Implementation() override;
	void EndState_Implementation() override;
	void TickState_Implementation( float deltaTime ) override;
	/** Paints the target. While the key stays down, the state fires again after a tenth of a second, and then in every frame. */
	void PrimaryFire_Implementation() override;
	void PrimaryFireRelease_Implementation() override;
	/** Returns a player with a controller to the menu. */
	void SecondaryFire_Implementation() override;
	/** Turns the pattern. */
	void Scroll_Implementation( int32 delta ) override;
	void BindInputActions( UKREnhancedInputComponent* inputComponent ) override;
	bool CanSampleCustomizations() const override { return true; }

	// --- The choice ---

	/** Chooses the recipe's customization and its cost, here and on the server. Ignores null. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActiveRecipe( TSubclassOf<UKRCustomizationRecipe> customizationRecipe );

	/** Makes the descriptor the only active customization on this machine. Null ends the preview and keeps the choice. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActiveCustomization( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc );

	/** These set one kind of customization on this machine, and leave the other kinds as they are. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActiveSwatchDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatchDesc );
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActivePatternDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> patternDesc );
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActiveMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetActiveSkinDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skinDesc );

	/** Deactivates the customization if it is active. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void RemoveCustomization( TSubclassOf<UKRFactoryCustomizationDescriptor> customization );

	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void ClearAllCustomizations();

	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	bool IsCustomizationActive( TSubclassOf<UKRFactoryCustomizationDescriptor> customization ) const;

	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	bool IsRecipeActive( TSubclassOf<UKRRecipe> inClass ) const;

	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TSubclassOf<UKRCustomizationRecipe> GetActiveRecipe() const { return mActiveRecipe; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetActiveSwatchDesc() const { return mActiveColorSwatch; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> GetActivePatternDesc() const { return mActivePatternDesc; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetActiveMaterialDesc() const { return mActiveMaterialDesc; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkinDesc() const { return mActiveSkinDesc; }

	/** Returns the ingredients of the active recipe; none if building is free for the player. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TArray<FItemAmount> GetCustomizationCost() const;

	/** Lets only actors of exactly this building's or vehicle's class be painted. Any other actor, or the same class again, switches the filter off. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Paint" )
	void SetCustomizeClassFilter( AActor* actorToFilter );

	/** Turns a pattern rotation of the world into the rotation that the actor stores, which is relative to its yaw. Null leaves it unchanged. */
	uint8 AlignPatternRotationWithActor( AActor* actor, uint8 rotation ) const;

	// --- The target ---

	/** These return whether the active customization of their kind can be applied to the target. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	bool IsSwatchHitValid() const { return mHitStatus.IsSwatchValid; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	bool IsPatternHitValid() const { return mHitStatus.IsPatternValid; }
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	bool IsMaterialHitValid() const { return mHitStatus.IsMaterialValid; }

	/** Returns the reasons why the target cannot be painted. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Paint" )
	TArray<TSubclassOf<UKRConstructDisqualifier>> GetConstructDisqualifiers() const { return mConstructDisqualifiers; }
	void AddConstructDisqualifier( TSubclassOf<UKRConstructDisqualifier> disqualifier ) { mConstructDisqualifiers.AddUnique( disqualifier ); }

	// --- Remote calls ---

	UFUNCTION( Server, Reliable )
	void Server_SetActiveRecipe( TSubclassOf<UKRCustomizationRecipe> customizationRecipe );

	UFUNCTION( Server, Reliable )
	void Server_SetCustomizeClassFilter( TSubclassOf<AActor> actorToFilter );

	/** Paints the actor and takes the cost, if the server's own primary fire would now paint the same actor in the same way. Any other call is ignored. */
	UFUNCTION( Server, Reliable )
	void Server_ExecutePaint( EPaintMode mode, FFactoryCustomizationData customizationData, AActor* hitActor );

	/** Repeats primary fire while the client holds the key. */
	UFUNCTION( Server, Unreliable )
	void Server_ExecutePrimaryFire();

	/** Broadcast at the player's own machine. */
	UPROPERTY( BlueprintAssignable, Category = "Build Gun|Paint" )
	FOnCustomizeFilterChanged OnCustomizeFilterChanged;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnSwatchDescriptorChanged( TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatchDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnPatternDescriptorChanged( TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> patternDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnMaterialDescriptorChanged( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnSkinDescriptorChanged( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skinDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnPatternRotationChanged( uint8 patternOrientation );

	/** Raised when the target, the choice, or what can be applied has changed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnHitStatusChanged( TSubclassOf<UKRItemDescriptor> hitBuildingDesc, bool validSwatch, bool validPattern, bool validMaterial );

	/** These two are raised at the player's own machine, without waiting for the server. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnApplyCustomization( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Paint" )
	void OnApplyCustomizationFailed();

	/** If it is set, the outline meshes of a preview actor get the material of a valid hologram. The material itself is not used. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|Paint" )
	TObjectPtr<UMaterialInterface> mHoverProxyMaterial;

	/** Hides a building while a preview actor stands in for it. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|Paint" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> mInvisibleMaterialDescriptor;

private:
	/** Which of the active customizations can be applied to the target. */
	struct FHitStatus
	{
		bool IsAnyValid() const { return IsSwatchValid || IsPatternValid || IsMaterialValid || IsSkinValid; }
		bool operator==( const FHitStatus& other ) const = default;

		bool IsSwatchValid = false;
		bool IsPatternValid = false;
		bool IsMaterialValid = false;
		bool IsSkinValid = false;
	};

	enum class EVerdict : uint8
	{
		Invalid,
		AlreadyApplied,
		Valid,
	};

	// The choice
	void Input_SelectBuildingForCustomizeFilter( const FInputActionValue& actionValue );
	void Internal_SetCustomizeClassFilter( TSubclassOf<AActor> actorClass, TSubclassOf<UKRItemDescriptor> descriptor );
	bool PassesClassFilter( const AActor& actor ) const;
	/** Works like AlignPatternRotationWithActor, but does not log, so that it can run in every frame. */
	uint8 GetRotationRelativeTo( const AActor& actor, uint8 rotation ) const;
	bool CanAffordCustomization() const;
	/** Adds UKRCDUnaffordable unless the player can pay for the active recipe. */
	void ValidateCost();

	// The target, in KRBuildGunPaint_Target.cpp
	void UpdateTarget();
	/** Sets mHitStatus for the target. Returns whether the target has an active customization already. */
	bool UpdateHitStatus();
	EVerdict JudgeSwatch( AActor& target );
	EVerdict JudgePattern( AActor& target ) const;
	EVerdict JudgeMaterial( const AActor& target ) const;
	EVerdict JudgeSkin( AActor& target ) const;
	void OnHitStatusUpdated( bool isAlreadyCustomized );
	bool CanPaintTarget() const { return mHitStatus.IsAnyValid() && mConstructDisqualifiers.IsEmpty(); }
	void MoveHighlightFrom( AActor* previousTarget );
	/** Ends the highlight and the previews of the target, and forgets it. */
	void ReleaseTarget();

	// Painting, in KRBuildGunPaint_Apply.cpp
	/** Returns those of the active customizations that can be applied to the actor. */
	FFactoryCustomizationData MakeCustomizationFor( AActor& actor ) const;
	/** Returns whether the actor that was hit has a colour interface, and the player is alive. */
	bool CanPaintHitActor( const AActor& actor ) const;
	/** Returns whether only the spot that was hit is painted, which the actor does by itself. */
	bool PaintsOnlySpot() const { return mUsesLocationPaint && mHitStatus.IsSwatchValid; }
	void PaintHitActor( AActor& actor );
	/** Returns whether primary fire would now paint this actor with this customization. A client can ask for any other. */
	bool WouldPrimaryFirePaint( AActor& actor, const FFactoryCustomizationData& customization ) const;
	void TickPrimaryFireRepeat( float deltaTime );
	void StopRepeatingPrimaryFire();
	/** These two refund what they replace, and return whether the player must pay the active recipe. */
	bool ApplyCustomization( AActor& actor, const FFactoryCustomizationData& customization );
	bool ExchangeForMaterialVariant( AKRBuildable& buildable, const FFactoryCustomizationData& customization );
	/** Gives the refund, unless the player builds for free. */
	void RefundReplaced( AActor& actor, const TArray<FInventoryStack>& refund ) const;

	// The preview, in KRBuildGunPaint_Preview.cpp
	void RebuildPreview( AActor& target );
	void ClearCustomizationPreview( AActor* actor ) const;
	/** These set the material of out_previewData to the invisible one if they have spawned the preview actor. */
	void SpawnPreviewForMaterial( AKRBuildable& buildable, FFactoryCustomizationData& out_previewData );
	void SpawnPreviewActor( AKRBuildable& buildable, TSubclassOf<AKRBuildable> shownClass, FFactoryCustomizationData& out_previewData );
	void SpawnPreviewForSkin( AKRBuildable& buildable, FFactoryCustomizationData& out_previewData );
	bool ShouldPreviewSkinOnTarget( const AActor& target ) const;
	void DestroyPreviewActor();
	/** Copies a mesh into the preview actor twice: once to be seen, and once for the outline, which it returns. Skips other components. */
	USceneComponent* SetupComponent( USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& socketName );
	UMeshComponent* DuplicateComponent( USceneComponent& attachParent, UMeshComponent& componentTemplate, FName componentName, FName socketName ) const;

	/** Rebuilt whenever the hit status changes. */
	UPROPERTY()
	TArray<TSubclassOf<UKRConstructDisqualifier>> mConstructDisqualifiers;

	/** The colour slot of the swatch that was chosen last. */
	uint8 mActiveColorSlot = 0;

	UPROPERTY()
	TSubclassOf<AActor> mCurrentCustomizeClassFilter;

	UPROPERTY()
	TSubclassOf<UKRCustomizationRecipe> mActiveRecipe;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> mActiveColorSwatch;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Pattern> mActivePatternDesc;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> mActiveMaterialDesc;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> mActiveSkinDesc;

	/** From 0 to mPatternRotationSteps, both included. */
	uint8 mPatternRotation = 0;
	/** The number of steps in a full turn. */
	uint8 mPatternRotationSteps = 4;

	FHitStatus mHitStatus;

	/** These two are cleared at the end of each frame. */
	bool mCustomizationChanged = false;
	bool mPatternRotationChanged = false;

	/** Whether the target is painted only at the spot that was hit, and that spot. */
	bool mUsesLocationPaint = false;
	FVector mLocationPaintLocation = FVector::ZeroVector;

	bool mIsPrimaryFireHeld = false;
	/** The seconds until a held primary fire starts to repeat. */
	float mPrimaryFireRepeatTimer = 0.f;

	/** The aimed-at actor, if it can be painted and passes the filter. */
	UPROPERTY()
	TObjectPtr<AActor> mCurrentCustomizationTarget;

	UPROPERTY()
	TObjectPtr<AActor> mCurrentlyAimedAtActor;

	/** The actor that the player at this machine has painted last with the current choice. */
	UPROPERTY()
	TObjectPtr<AActor> mLastAppliedActor;

	/** The previews belong to the whole machine, so the state of a remote player, which shows none, must not clear those of the host. */
	bool mHasShownPreview = false;

	/** Shows the target in another material or skin. */
	UPROPERTY()
	TObjectPtr<AActor> mPreviewActor;

	/** Follows the aim, so that the lightweights around it have temporaries that can be painted. */
	UPROPERTY()
	TObjectPtr<AActor> mInstanceConverterInstigator;
};
