#pragma once

#include "Buildables/KRClearanceData.h"
#include "Buildables/KRClearanceInterface.h"
#include "Buildables/KRColorInterface.h"
#include "Buildables/KRDismantleInterface.h"
#include "Character/KRUseableInterface.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRNetConstructionID.h"
#include "Hologram/KRConstructDisqualifier.h"
#include "Inventory/ItemAmount.h"
#include "PhysicsEngine/BodyInstance.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Rendering/KROutlineColor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "WheeledVehicles/KRDockableInterface.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "KRVehicle.generated.h"

class AAIController;
class AKRHologram;
class AKRPlayerState;
class UAkAudioEvent;
class UBoxComponent;
class UKRDamageType;
class UKRDotReceiverComponent;
class UKRHealthComponent;
class UKRItemDescriptor;
class UKRMaterialEffect_Build;
class UKRRecipe;
class UKRSwatchGroup;
class UMaterialInterface;
class USkeletalMeshComponent;
class UTexture2D;

/** The saved state of one bone's body. */
struct TESSELLARIS_API FVehiclePhysicsData
{
	FName BoneName;
	FRigidBodyState BodyState;

	void Serialize( FArchive& ar );
};

/** Somebody sits in the vehicle that the player wants to dismantle. */
UCLASS()
class TESSELLARIS_API UKRDDVehicleHasDriver : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDVehicleHasDriver() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "VehicleHasDriver", "Somebody is sitting in this vehicle." ); }
};

/**
 * The base of vehicles. It adds a mesh, health, water, customization, building and dismantling to the seat, and the switch between real and simulated
 * movement.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRVehicle : public AKRDriveablePawn,
								   public IKRUseableInterface,
								   public IKRDismantleInterface,
								   public IKRDockableInterface,
								   public IKRColorInterface,
								   public IKRSignificanceInterface,
								   public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	static const FName VehicleMeshComponentName;

	AKRVehicle();

	// APawn
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** A dismantled vehicle is relevant only for the player who has built it, as a dismantled building is. */
	bool IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const override;
	bool IsRelevancyOwnerFor( const AActor* replicatedActor, const AActor* actorOwner, const AActor* connectionActor ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Tick( float deltaTime ) override;
	void Serialize( FArchive& ar ) override;
	/** Passes damage of the redirected types on to the driver. The vehicle itself takes none, so the result is always 0. */
	float TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) override;
	UPawnMovementComponent* GetMovementComponent() const override { return nullptr; }
	/** Leaves the items of the vehicle in a crate on the ground above it, or at a player start if there is no ground. The vehicle itself is lost. */
	void FellOutOfWorld( const UDamageType& damageType ) override;

	// AKRDriveablePawn
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	/** A dismantled vehicle still dissolves, but its refund has been paid. */
	bool ShouldSave_Implementation() const override { return !mIsDismantled; }
	bool CanDriverEnter( AKRCharacterPlayer* character ) override { return !mIsDismantled && Super::CanDriverEnter( character ); }
	bool DriverEnter( AKRCharacterPlayer* driver ) override;
	bool DriverLeave( bool keepDriving = false ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	float GetSignificanceRange() override { return mSignificanceRange; }

	// IKRClearanceInterface
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override { out_data.Append( mClearanceData ); }

	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	UKRHealthComponent* GetHealthComponent() const { return mHealthComponent; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	USkeletalMeshComponent* GetMesh() const { return mMesh; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool IsDestructible() const { return mIsDestructible; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool IsSubmergedInWater() const { return mIsSubmergedInWater; }
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool GetIsSignificant() const { return mIsSignificant; }
	/** Returns false, because the vehicle keeps no seats. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool HasAnyPassengerSeatAvailable() const { return false; }

	/** Returns the recipe that the vehicle was built with; null if it is unknown. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	TSubclassOf<UKRRecipe> GetBuiltWithRecipe() const { return mBuiltWithRecipe; }
	/** Clients receive the recipe only once, so set it before the spawn is finished. */
	void SetBuiltWithRecipe( TSubclassOf<UKRRecipe> recipe ) { mBuiltWithRecipe = recipe; }
	/** Returns the first product of that recipe, or null. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	TSubclassOf<UKRItemDescriptor> GetBuiltWithDescriptor() const;
	/** Returns whether the build gun may copy the vehicle, which it may once the players have unlocked its recipe. */
	virtual bool CanBeSampled() const;

	/** Lets the driver out. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Vehicle" )
	void KickAllPlayers();
	virtual void DestroyVehicle() { Destroy(); }
	/** Stops the vehicle's tick, and destroys it two seconds later. Does nothing on a client. */
	void TurnOffAndDestroy();

	// --- Driving without a player ---

	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool IsSelfDriving() const { return mIsSelfDriving; }
	void SetSelfDriving( bool isSelfDriving ) { mIsSelfDriving = isSelfDriving; }
	virtual bool CanSelfDriverEnter( AAIController* ai ) const { return !mDriver && !Controller; }
	/** Lets the vehicle's own AI controller possess it, whichever is passed. Server only. */
	virtual bool SelfDriverEnter( AAIController* ai );

	/** Returns whether the vehicle is moved without physics, as it is far from all players. */
	UFUNCTION( BlueprintPure, Category = "Vehicle" )
	bool IsSimulated() const { return mIsSimulated; }
	float GetSimulationDistance() const { return mSimulationDistance; }
	/** Switches between simulated and real movement, unless one of them is forced. Does nothing on a client. */
	virtual void SetSimulated( bool isSimulated );
	/** Real mode wins if both are forced. */
	void SetForceRealMode( bool force );
	void SetForceSimulationMode( bool force );
	/** Returns where the vehicle is for the game, which may differ from the actor's location while it is simulated. */
	virtual FVector GetVehicleRealActorLocation() const { return GetActorLocation(); }

	// --- Customization, in KRVehicle_Customization.cpp ---

	void SetCustomizationData_Implementation( const FFactoryCustomizationData& data ) override { SetCustomizationData_Native( data ); }
	/** Combines the data with the vehicle's own, whatever replaceAll says. */
	void SetCustomizationData_Native( const FFactoryCustomizationData& data, bool replaceAll = false ) override;
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& data ) override;
	FFactoryCustomizationData& GetCustomizationData_Native() override { return mCustomizationData; }
	FFactoryCustomizationData GetCustomizationData_Implementation() override { return mCustomizationData; }
	TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass_Native() override { return mFactorySkinClass; }
	TSubclassOf<UKRFactorySkinActorData> GetFactorySkinClass_Implementation() override { return mFactorySkinClass; }
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin_Native() override { return mCustomizationData.SkinDesc; }
	TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> GetActiveSkin_Implementation() override { return mCustomizationData.SkinDesc; }
	bool GetCanBeColored_Implementation() override { return true; }
	bool GetCanBePatterned_Implementation() override { return false; }
	void StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid ) override;
	void StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter ) override;

	void ApplyMeshPrimitiveData( const FFactoryCustomizationData& data );
	/** Gives the meshes the materials of a skin, or with null those of the class. */
	void ApplySkinData( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin );
	/** Returns the current swatch of the vehicle's swatch group, or else the first swatch of all. May return null. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> GetDefaultSwatchCustomizationOverride( const UObject* worldContext ) const;
	AKRPlayerState* GetOwningPlayerState() const { return mOwningPlayerState; }
	/** Does nothing on a client. */
	void SetOwningPlayerState( AKRPlayerState* playerState );
	/** Makes the vehicle wear its owner's colours, until somebody paints it. */
	void SetMatchCustomizationWithPlayerState( bool match );

	// --- Building and dismantling, in KRVehicle_Dismantle.cpp ---

	bool CanDismantle_Implementation() const override { return !mIsDismantled && !mDriver; }
	bool SupportsDismantleDisqualifiers_Implementation() const override { return true; }
	void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;
	FText GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const override { return mDisplayName; }
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;
	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	/** Empties the vehicle's inventories, so take the refund first. */
	void Dismantle_Implementation() override;
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;

	/** Looks for the landscape between a point and one that is higher by the distance. Returns false if there is none. */
	bool FindLandscapeAbove( const FVector& start, double distance, FVector& out_ground ) const;

	bool GetIsDismantled() const { return mIsDismantled; }
	bool IsPlayingBuildEffect() const { return mIsPlayingBuildEffect; }
	/** These two append what the vehicle has cost, and the solid items in it. */
	void Stat_Cost( TArray<FItemAmount>& out_amounts ) const;
	void Stat_StockInventory( TArray<FItemAmount>& out_amounts ) const;

	// --- Using, in KRVehicle_Use.cpp ---

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	void ToggleEntireVehicleOutline( bool show, EOutlineColor color );
	/** These two outline only the vehicle's main mesh. */
	void ShowOutline( EOutlineColor color ) const;
	void HideOutline() const;

	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

protected:
	void OnDrivingStatusChanged() override;
	/** Called on every machine when mIsSimulated has changed, and when the vehicle begins play. */
	virtual void OnIsSimulatedChanged() {}
	/** Called only with a value that differs from mIsSubmergedInWater. */
	virtual void SubmergedInWaterUpdated( bool isSubmerged );
	UFUNCTION()
	virtual void OnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	UFUNCTION()
	virtual void Died( AActor* thisActor );

	virtual void OnCustomizationDataApplied( const FFactoryCustomizationData& data ) {}
	virtual void OnCustomizationDataSet( const FFactoryCustomizationData& previousData );
	UFUNCTION( BlueprintNativeEvent, Category = "Customization" )
	void OnSkinCustomizationApplied( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin );

	virtual void ExecuteBuildEffect();
	virtual void OnBuildEffectFinished();
	void PlayDismantleEffects();
	virtual void OnDismantleEffectFinished();
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_Dismantle();
	void GetDismantleRefundReturns( TArray<FInventoryStack>& out_returns ) const;
	virtual void GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const;

	/** Lets content add to the refund. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void GetDismantleBlueprintReturns( TArray<FInventoryStack>& out_returns ) const;
	/** Called in each frame on the machine that controls the vehicle. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void UpdateCamera( float deltaTime );
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void NotifyOnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void ReceiveDied( AActor* thisActor );
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void ReceiveOnVehicleStartup();
	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void ReceiveOnVehicleShutDown();

private:
	friend class AKRVehicleHologram;

	UFUNCTION()
	void UpdatePhysicsVolume( APhysicsVolume* physicsVolume );
	void UpdateSubmergedInWater( float deltaTime );
	UFUNCTION()
	void OnRep_IsSubmergedInWater();
	UFUNCTION()
	void OnRep_IsSimulated() { OnIsSimulatedChanged(); }

	void InitializeCustomization();
	/** Applies the vehicle's own data, which a client first has to complete from the game state. */
	UFUNCTION()
	void OnRep_CustomColorData();
	UFUNCTION()
	void OnRep_OwningPlayerState( AKRPlayerState* previousPlayerState );
	/** Listens to the owner's colours while the vehicle matches them, and to his replacement by another player state. */
	void FollowOwningPlayerState( AKRPlayerState* previousPlayerState );
	UFUNCTION()
	void OnPlayerCustomizationDataChanged( const FPlayerCustomizationData& playerData ) { UpdateCustomizationDataFromPlayerState(); }
	void UpdateCustomizationDataFromPlayerState();

	/** Replaces the running effect by a new one, which the caller registers. */
	UKRMaterialEffect_Build& CreateEffect( const TSoftClassPtr<UKRMaterialEffect_Build>& effectClass, float speed );
	void DisableCollisionAndPhysics();

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDescription;

	/** The hologram that previews the vehicle's placement. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TSubclassOf<AKRHologram> mHologramClass;

	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	float mJumpPadForceMultiplier = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mActorRepresentationCompassMaterial;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Representation" )
	FText mMapText;

	/** The mesh of a workbench that the vehicle carries, and the box at which a player aims to use it. Content sets both. */
	UPROPERTY( BlueprintReadWrite, Category = "Vehicle" )
	TObjectPtr<USkeletalMeshComponent> mOptionalWorkBenchComponent;

	UPROPERTY( BlueprintReadWrite, Category = "Vehicle" )
	TObjectPtr<UBoxComponent> mOptionalWorkBenchBox;

protected:
	UPROPERTY( VisibleDefaultsOnly, Category = "Vehicle" )
	TObjectPtr<USkeletalMeshComponent> mMesh;

	UPROPERTY( SaveGame, Replicated, VisibleDefaultsOnly, Category = "Vehicle" )
	TObjectPtr<UKRHealthComponent> mHealthComponent;

	/** Exists while a driver is in. */
	UPROPERTY()
	TObjectPtr<UKRDotReceiverComponent> mDOTReceiverComponent;

	/** The vehicle is submerged while one of these points, in its own space, is under water. */
	UPROPERTY( EditDefaultsOnly, Category = "Water" )
	TArray<FVector> mDisabledByWaterLocations = { FVector::ZeroVector };

	UPROPERTY( Replicated, Transient )
	FNetConstructionID mNetConstructionID;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CustomColorData )
	FFactoryCustomizationData mCustomizationData;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRFactorySkinActorData> mFactorySkinClass;

	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	TSubclassOf<UKRSwatchGroup> mSwatchGroup;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRRecipe> mBuiltWithRecipe;

	/** The builder. It is set until the build effect has ended. */
	UPROPERTY( Replicated )
	TObjectPtr<AActor> mBuildEffectInstigator;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_OwningPlayerState )
	TObjectPtr<AKRPlayerState> mOwningPlayerState;

	UPROPERTY( SaveGame, Replicated, EditDefaultsOnly, Category = "Customization" )
	bool mMatchCustomizationDataWithPlayerState = false;

	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TArray<FKRClearanceData> mClearanceData;

	UPROPERTY( Replicated )
	bool mIsSelfDriving = false;

	UPROPERTY()
	TObjectPtr<AAIController> mSelfDrivingController;

	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TObjectPtr<UAkAudioEvent> mConstructSound;

	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	bool mIsDestructible = false;

	UPROPERTY( ReplicatedUsing = OnRep_IsSubmergedInWater )
	bool mIsSubmergedInWater = false;

	UPROPERTY( EditDefaultsOnly, Category = "Water" )
	float mSubmergedAngularDamping = 6.f;

	UPROPERTY( EditDefaultsOnly, Category = "Water" )
	float mSubmergedLinearDamping = 15.f;

	/** Damage of these types and their subtypes goes to the driver. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TArray<TSubclassOf<UKRDamageType>> mDamageTypesRedirectedToDriver;

	UPROPERTY()
	TObjectPtr<UKRMaterialEffect_Build> mActiveBuildEffect;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsSimulated )
	bool mIsSimulated = false;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	bool mAddToSignificanceManager = true;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 20000.f;

	/** The distance to the nearest player beyond which the vehicle is simulated. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	float mSimulationDistance = 20000.f;

	bool mIsDismantled = false;

private:
	/** Filled only while the vehicle is saved or loaded. */
	TArray<FVehiclePhysicsData> mStoredPhysicsData;

	bool mIsLookedAtForDismantle = false;
	bool mIsInWaterVolume = false;
	/** The seconds that are left until a vehicle that has risen out of the water counts as dry. */
	float mWaterExitDelay = 0.f;
	float mDefaultAngularDamping = 0.f;
	float mDefaultLinearDamping = 0.f;
	bool mIsSignificant = false;
	bool mForceSimulationMode = false;
	bool mForceRealMode = false;
	bool mIsPlayingBuildEffect = false;
};
