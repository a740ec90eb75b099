#pragma once

#include "Equipment/KREquipment.h"
#include "Map/KRScannableDetails.h"
#include "KRObjectScanner.generated.h"

class UCanvas;
class UCanvasRenderTarget2D;
class UKRItemDescriptor;
class UMaterialInstanceDynamic;
class USkeletalMeshComponent;

/** What the item of an object scanner keeps. */
USTRUCT( BlueprintType )
struct FKRObjectScannerItemState
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Object Scanner" )
	TSubclassOf<UKRItemDescriptor> CurrentScanDescriptor;
};

/** The way in which the scanner's dial turns to a newly selected kind. */
UENUM( BlueprintType )
enum class EKRScannerCycleDirection : uint8
{
	CD_None,
	CD_Forward,
	CD_Backward,
	/** Forward, unless the new kind stands before the old one in the list. */
	CD_Automatic,
};

/**
 * A hand tool that leads its holder to the nearest thing of a chosen kind.
 *
 * A kind is an item descriptor, which names the class of actor to look for. The server searches and replicates what it has found. From that, each
 * machine works out distance and angle. The server also makes the scanner beep, the faster the nearer the thing is.
 */
UCLASS()
class TESSELLARIS_API AKRObjectScanner : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRObjectScanner();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	void OnCameraModeChanged_Implementation( ECameraMode newCameraMode ) override;
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;

	// --- The kind to look for ---

	/** Selects a kind. Ignored for null and for the current kind. */
	UFUNCTION( BlueprintCallable, Category = "Object Scanner" )
	void SetScannableDescriptor( TSubclassOf<UKRItemDescriptor> newScannableDescriptor, EKRScannerCycleDirection cycleDirection, bool shouldPlayAnimation );
	UFUNCTION( Server, Reliable )
	void Server_SetScannableDescriptor(
		TSubclassOf<UKRItemDescriptor> newScannableDescriptor, EKRScannerCycleDirection cycleDirection, bool shouldPlayAnimation );
	/** These two select the next or the previous kind, and wrap around. They return false if there is no other. */
	UFUNCTION( BlueprintCallable, Category = "Object Scanner" )
	bool CycleForward() { return CycleObjects( EKRScannerCycleDirection::CD_Forward ); }
	UFUNCTION( BlueprintCallable, Category = "Object Scanner" )
	bool CycleBackward() { return CycleObjects( EKRScannerCycleDirection::CD_Backward ); }
	/** Selects the first kind, if there is one. */
	void EquipDefaultScannableResource();
	/** Gives the kinds that this scanner can look for, each once. */
	UFUNCTION( BlueprintCallable, Category = "Object Scanner" )
	void GetAvailableScannableDescriptors( TArray<TSubclassOf<UKRItemDescriptor>>& out_scannableDescriptors ) const;
	UFUNCTION( BlueprintPure, Category = "Object Scanner" )
	TSubclassOf<UKRItemDescriptor> GetCurrentScannableDescriptor() const { return mCurrentScannableDescriptor; }
	UFUNCTION( BlueprintPure, Category = "Object Scanner" )
	bool HasValidCurrentDetails() const { return mCurrentScannableDescriptor != nullptr; }

	// --- The nearest thing of that kind ---

	UFUNCTION( BlueprintPure, Category = "Object Scanner" )
	FVector GetClosestObjectLocation() const { return mClosestObject.GetActorLocation(); }
	UFUNCTION( BlueprintPure, Category = "Object Scanner" )
	AActor* GetClosestObjectIfLoaded() const;
	bool IsClosestObjectInScanRange() const { return mClosestObjectInScanRange; }
	/** Returns the horizontal angle between the view and the object, in degrees. */
	float GetAngleToClosestObject() const { return mAngleToClosestObject; }
	/** Returns the seconds from one check for a beep to the next. */
	float GetCurrentBeepDelay() const { return mCurrentBeepDelay; }
	/** Plays the beep on this machine only. */
	void Local_PlayBeep();

	// --- The menu in which the player selects a kind ---

	void OpenScannerInteractUI();
	void ForceCloseScannerInteractUI();

protected:
	void AddEquipmentActionBindings() override;

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PlayBeepAnimation();
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PlayCycleAnimation( EKRScannerCycleDirection cycleDirection );

	UFUNCTION( BlueprintImplementableEvent, Category = "Object Scanner", meta=(DisplayName="OnClosestObjectStateChanged") )
	void K2_OnClosestObjectStateChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Object Scanner", meta=(DisplayName="OnScannableResourceChanged") )
	void K2_OnScannableResourceChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Object Scanner", meta=(DisplayName="PlayScannerBeepVFX") )
	void K2_PlayScannerBeepVFX();
	UFUNCTION( BlueprintImplementableEvent, Category = "Object Scanner" )
	void PlayCycleAnimation( EKRScannerCycleDirection cycleDirection );
	/** Paints the scanner's screen. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Object Scanner" )
	void PaintScannerScreen( UCanvas* canvas, int32 width, int32 height );

	/** Its material slot GlassMat shows the screen. */
	UPROPERTY( VisibleAnywhere, Category = "Object Scanner" )
	TObjectPtr<USkeletalMeshComponent> mScannerSkeletalMesh;

	// The longest and the shortest interval between two checks for a beep, in seconds.
	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	float mBeepDelayMax = 1.5f;
	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	float mBeepDelayMin = 0.2f;

	/** The distance within which the scanner beeps. */
	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	float mDetectionRange = 500.f;

	/** The seconds between two searches. */
	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	float mUpdateClosestObjectTime = 2.f;

	/** It is empty if there is none. */
	UPROPERTY( ReplicatedUsing=OnRep_ClosestObject )
	FScannableActorDetails mClosestObject;

	UPROPERTY( BlueprintReadOnly, Category = "Object Scanner" )
	bool mClosestObjectInScanRange = false;

	/** The distance as a share of mDetectionRange, at most 1. */
	UPROPERTY( BlueprintReadOnly, Category = "Object Scanner" )
	float mNormalizedDistanceToClosestObject = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Object Scanner" )
	float mAngleToClosestObject = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	TSubclassOf<UKRInteractWidget> mScannerMenuWidgetClass;

	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	TObjectPtr<UMaterialInterface> mScreenMaterial3P;

	UPROPERTY( EditDefaultsOnly, Category = "Object Scanner" )
	TObjectPtr<UMaterialInterface> mScreenMaterial1P;

private:
	void Input_OpenMenu( const FInputActionValue& actionValue );
	void Input_Cycle( const FInputActionValue& actionValue );
	bool CycleObjects( EKRScannerCycleDirection direction );
	UFUNCTION()
	void OnRep_CurrentScannableDescriptor() { OnScannableResourceChanged(); }
	/** Searches anew, and tells the content, if the scanner is held. */
	void OnScannableResourceChanged();

	UFUNCTION()
	void OnRep_ClosestObject() { UpdateDistanceToClosestObject( true ); }
	/** Searches for the nearest thing. Only the server does. */
	void UpdateClosestObject();
	/** Works out distance and angle. With forceEvent, tells the content even if the object is in range as before, or out of it. */
	void UpdateDistanceToClosestObject( bool forceEvent );
	/** Beeps if the object is in range, and sets the interval to the next check. */
	void CheckForBeep();

	void RepaintScreenRenderTarget();
	void RecreateScreenMaterial();
	void DestroyScreenMaterial();
	/** Returns the material for the player's camera mode. */
	UMaterialInterface* GetScreenMaterial() const;
	void UpdateScreenMaterialData( float deltaSeconds );

	UPROPERTY( Transient )
	TObjectPtr<UKRInteractWidget> mScannerMenuWidget;

	UPROPERTY( Transient )
	TObjectPtr<UMaterialInstanceDynamic> mScreenMaterialInstance;

	UPROPERTY( Transient )
	TObjectPtr<UCanvasRenderTarget2D> mScreenCanvasRenderTarget2D;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentScannableDescriptor )
	TSubclassOf<UKRItemDescriptor> mCurrentScannableDescriptor;

	float mTimeUntilNextBeep = 0.f;
	float mTimeUntilClosestObjectUpdate = 0.f;
	float mCurrentBeepDelay = 0.f;

	/** Drives the animation of the screen, from 0 to 4. */
	float mScreenScanLinePhase = 0.f;

	bool mHasPlayedCycleAnimation = false;
};
