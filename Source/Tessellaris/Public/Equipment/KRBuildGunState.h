#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"

#include "KRBuildGunState.generated.h"

class AActor;
class AKRBuildGun;
class AKRBuildable;
class AKRCharacterPlayer;
class AKRPlayerController;
class AKRPlayerState;
class AKRVehicle;
class UInputMappingContext;
class UKRBuildGunModeDescriptor;
class UKREnhancedInputComponent;
class UKRFactoryCustomizationDescriptor;
class UKRInventoryComponent;
class UKRRecipe;
struct FInventoryStack;

/**
 * One of the things that a build gun can be doing. On its own it does nothing, which is all that the menu state needs.
 *
 * The server creates a state with the gun as its outer. It replicates as a subobject of the gun, and its remote calls travel on the gun's channel.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRBuildGunState : public UObject
{
	GENERATED_BODY()

public:
	// UObject
	bool IsSupportedForNetworking() const override { return true; }
	UWorld* GetWorld() const override;
	int32 GetFunctionCallspace( UFunction* function, FFrame* stack ) override;
	bool CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack ) override;

	// --- The gun and its holder ---

	/** Returns the outer, which must be a build gun. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	AKRBuildGun* GetBuildGun() const;

	/** Returns the gun's instigator if that is a player character; null while nobody holds the gun. */
	AKRCharacterPlayer* GetPlayerCharacter() const;

	/** Returns whether a living player holds the gun. Without one, the server builds, dismantles and paints nothing. */
	bool HasLivingPlayer() const;

	/** Returns null while nobody holds the gun, or nobody controls its holder. */
	AKRPlayerController* GetPlayerController() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	AKRPlayerState* GetPlayerState() const;

	/** Returns null while nobody holds the gun. */
	UKRInventoryComponent* GetPlayerInventory() const;

	/** Returns whether the holder pays nothing for what he builds. */
	bool IsBuildingFree() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	bool HasAuthority() const;

	/** Returns whether the gun belongs to a player at this machine. */
	bool IsLocallyControlled() const;

	// --- Life cycle ---

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void BeginState();

	/** Also resets the delay and the gun's trace switches. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void EndState();

	/** Called in each frame after the gun's trace, on the server and on the owning client. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void TickState( float deltaTime );

	/** Returns whether the state is between BeginState and EndState. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	bool IsActive() const { return mIsActive; }

	// --- Input ---

	/** Called on the owning client and on the server. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void PrimaryFire();

	/** Called only at the player's own machine: the server never learns of a release. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void PrimaryFireRelease();

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void SecondaryFire();

	/** On the server, the delta is whatever the client has sent. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void Scroll( int32 delta );

	/** Offers the state a hotbar key. Returns whether it has consumed the press. */
	virtual bool OnShortcutPressed( int32 shortcutIndex ) { return false; }

	/** Binds the state's mapping context. A subclass then binds its handlers, unless the component is null. */
	virtual void BindInputActions( UKREnhancedInputComponent* inputComponent );
	/** Unbinds the mapping context, and removes all handlers of the state from the component, which may be null. */
	void ClearInputActions( UKREnhancedInputComponent* inputComponent );

	// --- Range and modes ---

	/** Returns how far the gun reaches in this state; 0 or less for the gun's own range. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	float GetBuildGunRangeOverride() const;

	/** Returns the mode in which the state begins; null keeps the gun's mode. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	TSubclassOf<UKRBuildGunModeDescriptor> GetInitialBuildGunMode() const;

	/** Appends the modes that the player can choose from. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void GetSupportedBuildModes( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const;

	/** The new mode may be null, or one that the state does not support. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void OnBuildGunModeChanged( TSubclassOf<UKRBuildGunModeDescriptor> newMode );

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	bool IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const;

	// --- Sampling ---

	/** Samples the blueprint or the recipe of what the gun has hit, as far as the three CanSample functions allow. */
	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void BuildSamplePressed();

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void BuildSampleRelease();

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void OnRecipeSampled( TSubclassOf<UKRRecipe> recipe );

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun" )
	void OnCustomizationsSampled( const TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& newCustomizations );

	virtual bool IsValidBuildingSample( AKRBuildable* buildable ) const;
	virtual bool IsValidVehicleSample( AKRVehicle* vehicle ) const;

	virtual bool CanSampleBuildings() const { return false; }
	virtual bool CanSampleCustomizations() const { return false; }
	virtual bool CanSampleBlueprints() const { return false; }

	// --- The delay for which primary fire must be held. It runs in real time, at the player's own machine. ---

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	bool HasBuildGunDelay() const { return mActionDelay > 0.f; }

	/** Returns whether the delay may start, and may go on running. */
	virtual bool CanBeginBuildGunDelay() const { return true; }
	virtual void BeginBuildGunDelay();
	virtual void ResetBuildGunDelay() { mDelayStartTime = 0.f; }

	/** Returns how much of the delay has passed, from 0 to 1; 0 while it is not running. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	float GetBuildGunDelayPercentage() const;

	bool BuildGunDelayIsComplete() const { return HasBuildGunDelay() && GetBuildGunDelayPercentage() == 1.f; }

	/** Bound two priorities above the character's contexts while the state is active. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;

	/** In seconds; 0 fires at the press. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun" )
	float mActionDelay = 0.f;

	/** Shown while the delay runs. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun" )
	FText mActionMessage;

protected:
	/** Returns the name of the world's net mode, with which the log lines of the states begin. */
	const TCHAR* GetNetModeName() const;

	/** Puts the refund for an actor into the holder's inventory if all of it fits, and otherwise drops all of it. */
	void GiveRefund( AActor& actor, const TArray<FInventoryStack>& refund ) const;
	/** Drops the refund for an actor in a crate beside it. */
	void DropRefund( AActor& actor, const TArray<FInventoryStack>& refund ) const;

private:
	void SetMappingContextBound( bool bind );

	/** Takes up the blueprint that the target belongs to. Returns false if it belongs to none. */
	bool SampleBlueprint( AActor& target );
	TSubclassOf<UKRRecipe> FindRecipeToSample( AActor& target ) const;

	/** The controller on which mMappingContext is bound. It may have left the holder by the time the context is unbound. */
	TWeakObjectPtr<AKRPlayerController> mMappingContextController;

	/** The real time at which the delay began; 0 while it is not running. */
	float mDelayStartTime = 0.f;

	bool mIsActive = false;
};
