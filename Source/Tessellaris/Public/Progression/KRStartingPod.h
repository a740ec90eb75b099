#pragma once

#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "Buildables/KRDismantleInterface.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRStartingPod.generated.h"

class AKRCharacterPlayer;
class AKRPlayerController;
class ALevelSequenceActor;
class UKRCameraModifierLimitFOV;
class UKRCameraModifierLimitLook;
class UKROnboardingStep;
class ULevelSequence;
class USkeletalMesh;
class USkeletalMeshComponent;

/** How far one machine has played the intro sequence. It only moves forward. */
UENUM()
enum class EIntroSequencePlayState : int32
{
	None,
	SequencePlaying,
	SequencePlaying_DropPodExited,
	SequencePlaying_LookAround,
	Finished,
};

/**
 * The pod in which the first player of a new world lands. Afterwards it is a landmark that can be dismantled.
 *
 * The player's character owns the pod while the intro sequence plays. Every machine plays the sequence itself. The server's end advances the
 * tutorial and clears the owner, which ends the sequence on the clients that are still playing it.
 */
UCLASS()
class TESSELLARIS_API AKRStartingPod : public AActor, public IKRDismantleInterface, public IKRActorRepresentationInterface, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRStartingPod();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Tick( float dt ) override;
	void OnRep_Owner() override;
	/** The server tears the pod off only to dismantle it, so a client destroys its copy. */
	void TornOff() override { Destroy(); }

	// IKRDismantleInterface
	bool CanDismantle_Implementation() const override { return !IsIntroSequencePlaying() && !mIsDismantled; }
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;
	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	void Dismantle_Implementation() override;
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	FText GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const override { return mDisplayName; }

	// IKRActorRepresentationInterface
	bool UpdateRepresentation() override { return false; }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	FText GetActorRepresentationText() override { return mDisplayName; }
	FLinearColor GetActorRepresentationColor() override { return mActorRepresentationColor; }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_StartingPod; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return !IsIntroSequencePlaying() && !mIsDismantled; }

	// --- The sequence ---

	/** Returns the character that sits in the pod, or null. */
	UFUNCTION( BlueprintPure, Category = "Intro" )
	AKRCharacterPlayer* GetOwnerPlayer() const;
	UFUNCTION( BlueprintPure, Category = "Intro" )
	bool IsIntroSequencePlaying() const;
	/** Returns whether a player has controlled the owner in the pod or before the world was loaded, also if he has left since. */
	bool HasSeatedPlayer() const { return mHasSeatedPlayer; }

	/** Returns the actor that plays the sequence on this machine, or null. */
	ALevelSequenceActor* GetLevelSequenceActor() const { return mLevelSequenceActor; }

	// Each of these three moves this machine's sequence one state on, and only from the state before it.
	void RequestSetupIntroSequence();
	UFUNCTION( BlueprintCallable, Category = "Intro" )
	void RequestDropPodExit();
	UFUNCTION( BlueprintCallable, Category = "Intro" )
	void RequestAllowLookAround();

	/** Runs the remaining steps of a playing sequence on this machine, and clears the owner. */
	void StopIntroSequence( bool stopSequencePlayer );

	// --- Skipping ---

	/** Lets the player skip the sequence, or forbids it. Acts only on his own machine, while the sequence plays. */
	UFUNCTION( BlueprintCallable, Category = "Intro" )
	void AllowSkippingOnboarding( bool bAllowSkippingOnboarding );
	/** Skips the sequence here and on the server. */
	UFUNCTION( BlueprintCallable, Category = "Intro" )
	void RequestSkipIntroSequence();
	/** Skips a playing sequence on this machine only. */
	void Local_RequestSkipIntroSequence();

	UFUNCTION( Server, Reliable )
	void Server_RequestSkipIntroSequence();
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SkipIntroSequence();

protected:
	// --- The steps of the sequence. They run on every machine, also if the owner is gone or has no player ---

	/** Seats the character in the pod and starts the level sequence. Without a level sequence, the intro ends at once. */
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_SetupIntroSequence();
	/** Lets the content bind its actors to the level sequence before it plays. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Intro" )
	void Local_BindIntroLevelSequence( ALevelSequenceActor* LevelSequenceActor );
	/** Detaches the character and holds its view. */
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_ExitDropPod();
	/** Gives the character back its collision, its movement and its view. */
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_AllowLookAround();
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_EndIntroSequence();
	/** Tells the content that the sequence is skipped. */
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_SkipIntroSequence();
	/** Puts the character in front of the pod. */
	UFUNCTION( BlueprintNativeEvent, Category = "Intro" )
	void Local_PostSkipIntroSequence( AKRCharacterPlayer* CharacterPlayer );

	/** Degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	float mIntroSequencePlayerCameraFOV = 90.f;

	/** Where the character sits, relative to the pod. */
	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	FVector mDropPodAttachmentRelativeLocation = FVector( 0.0, 0.0, 95.0 );

	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	TSoftObjectPtr<ULevelSequence> mIntroLevelSequence;

	/** The character's rotation relative to the pod, inside it and on leaving it. */
	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	FRotator mCameraLockLookRotator = FRotator::ZeroRotator;

	/** The step that the end of the sequence completes. */
	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	TObjectPtr<UKROnboardingStep> mPlanetFallOnboardingStep;

	/** How far in front of the pod a skipping player is put. */
	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	float mSkipIntroForwardDistance = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	TSubclassOf<UKRCameraModifierLimitLook> mLimitLookModifierClass;

	UPROPERTY( EditDefaultsOnly, Category = "Intro" )
	TSubclassOf<UKRCameraModifierLimitFOV> mLimitFOVModifierClass;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FLinearColor mActorRepresentationColor = FLinearColor( ForceInit );

	/** What dismantling the pod gives. */
	UPROPERTY( EditDefaultsOnly, Category = "Dismantle" )
	TArray<FInventoryStack> mDismantleStacks;

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Mesh" )
	TObjectPtr<USkeletalMeshComponent> mDropPodMeshComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Mesh" )
	TSoftObjectPtr<USkeletalMesh> mDropModSkeletalMesh;

private:
	UFUNCTION()
	void OnIntroSequenceEnded() { StopIntroSequence( false ); }

	void SeatOwner( AKRCharacterPlayer& character );
	/** Does the part of the set-up that needs the character's player. */
	void TakeOverPlayer( AKRCharacterPlayer& character );
	void LimitView( AKRPlayerController& controller, const FRotator& lookRotation );
	/** Hides the HUD and the effects around the local player for the sequence, or shows them again. */
	void SetSurroundingsHidden( AKRPlayerController& controller, bool isHidden );
	void PlayLevelSequence();
	/** Opens the online session to new members, or closes it. */
	void AllowNewSessionMembers( bool allow ) const;

	/** Returns the owner's controller if its player sits at this machine, or null. */
	AKRPlayerController* GetLocalOwnerController() const;
	FRotator GetExitRotation() const { return GetActorRotation() + mCameraLockLookRotator; }

	bool mIsDismantled = false;

	UPROPERTY( Transient )
	EIntroSequencePlayState mLocalIntroSequenceState = EIntroSequencePlayState::None;

	UPROPERTY()
	TObjectPtr<UKRCameraModifierLimitFOV> mCameraModifierLimitFOV;

	UPROPERTY()
	TObjectPtr<UKRCameraModifierLimitLook> mCameraModifierLimitLook;

	UPROPERTY()
	TObjectPtr<ALevelSequenceActor> mLevelSequenceActor;

	/** The owner as a client first received it. The last steps of the sequence need it after the server has cleared it. */
	UPROPERTY()
	TObjectPtr<AActor> mPreviousOwner;

	/** Where the pod stood on the server when it began play. */
	UPROPERTY( Replicated )
	FVector mDropPodSpawnLocation = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	/** The controller for which TakeOverPlayer last ran. */
	TWeakObjectPtr<AController> mSeatedController;
	bool mHasSeatedPlayer = false;
};
