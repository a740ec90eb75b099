#pragma once

#include "Animation/AnimMontage.h"
#include "Creature/KRCreatureAction.h"
#include "KRCreatureActionAnimatedBase.generated.h"

class UAnimInstance;
class UKRAnimNotify;

/**
 * An action that plays montages on the creature's mesh. They play on the server too, and their notifies and their end drive the action.
 *
 * Each machine keeps its own list of the montages that the action is playing. The server starts and stops most of them on all machines.
 */
UCLASS( Abstract )
class TESSELLARIS_API UKRCreatureActionAnimatedBase : public UKRCreatureAction
{
	GENERATED_BODY()

public:
	UKRCreatureActionAnimatedBase();

	void CancelAction_Implementation() override;
	void CleanupAction_Implementation( bool success ) override;

	/**
	 * Plays a montage on this machine or, on the server with broadcastToClients, on all machines. Returns false without a montage, for one of another
	 * skeleton, and for a broadcast from a client.
	 */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	bool StartActionAnimation( UAnimMontage* montage, bool stopOtherMontages, bool broadcastToClients );
	/** Stops a montage on this machine or on all machines. Returns false if the action is not playing it, and for a broadcast from a client. */
	UFUNCTION( BlueprintCallable, Category = "Animation" )
	bool StopActionAnimation( UAnimMontage* montage, bool broadcastToClients );
	UFUNCTION( BlueprintPure, Category = "Animation" )
	bool IsCurrentlyAnimating() const { return !mActiveMontages.IsEmpty(); }

protected:
	/** Stops all montages of the action. Content does not hear of their end. */
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_CancelActionAnimation();
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_StopActionAnimation( UAnimMontage* montage );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_StartActionAnimation( UAnimMontage* montage, bool stopOtherMontages );

	// --- Events for content, on every machine that plays the montage ---

	/** Called in the main phase, for the notifies that mAnimNotifyTriggers selects. */
	UFUNCTION( BlueprintNativeEvent, Category = "Animation" )
	void OnAnimNotify( const UKRAnimNotify* notify );
	UFUNCTION( BlueprintNativeEvent, Category = "Animation" )
	void OnAnimationBlendingOut( UAnimMontage* montage, bool wasInterrupted );
	UFUNCTION( BlueprintNativeEvent, Category = "Animation" )
	void OnAnimationFinished( UAnimMontage* montage, bool wasInterrupted );

	FOnMontageEnded mMontageEndedDelegate;
	FOnMontageBlendingOutStarted mMontageBlendingOutDelegate;

	/** The notifies of these classes and their subclasses reach the action. Only the montage's own notifies count, not those of its animations. */
	UPROPERTY( EditAnywhere, Category = "Animation" )
	TArray<TSubclassOf<UKRAnimNotify>> mAnimNotifyTriggers;

	/** The montages that the action is playing, each with the identifier of its montage instance. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<UAnimMontage>, int32> mActiveMontages;

private:
	UAnimInstance* FindAnimInstance() const;
	void StartActionAnimation_Internal( UAnimMontage* montage, bool stopOtherMontages );
	void StopActionAnimation_Internal( UAnimMontage* montage );
	void OnMontageEnded( UAnimMontage* montage, bool wasInterrupted );
	void OnMontageBlendingOutStarted( UAnimMontage* montage, bool wasInterrupted );
	/** Returns whether the action is executing and its creature lives. The death of a creature interrupts all of its montages. */
	bool CanReactToMontage() const;

	/** Starts or stops listening to the notifies of a montage. */
	void BindAnimNotifyDelegate( const UAnimMontage* montage, bool bind );
	UFUNCTION()
	void OnAnimNotify_Internal( UKRAnimNotify* notify, AActor* owner );
};
