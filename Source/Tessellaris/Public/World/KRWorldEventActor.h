#pragma once

#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRWorldEventActor.generated.h"

class AKRWorldEventActor;
class UDataLayerAsset;
class UKRWorldEventBehavior;

UENUM( BlueprintType )
enum class EWorldEventState : uint8
{
	Inactive,
	Active,
	Finished, // Over, but its content stays until no player is near.
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FWorldEventDelegate, AKRWorldEventActor*, worldEventActor );

/**
 * Something that can happen at one place in the world, again and again. Its content lies in a data layer, which is there unless the event is inactive.
 * Only the server changes the state. Clients follow it, and broadcast the same delegates.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRWorldEventActor : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRWorldEventActor();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Starts an inactive event if it can be triggered now. Returns whether it has started. */
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	bool TriggerWorldEvent();
	/** Makes the event inactive, whatever its state is. */
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	void ResetWorldEvent();
	/** Ends an active event. */
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	void FinishWorldEvent();

	/** Returns whether the event may start now. By default, an inactive event always may. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "World Event" )
	bool CanTrigger();

	UFUNCTION( BlueprintPure, Category = "World Event" )
	EWorldEventState GetState() const { return mState; }
	UFUNCTION( BlueprintPure, Category = "World Event" )
	float GetEventRadius() const { return mEventRadius; }
	UFUNCTION( BlueprintPure, Category = "World Event" )
	bool CanAutomaticallyTrigger() const { return mCanBeAutomaticallyTriggered; }
	UFUNCTION( BlueprintPure, Category = "World Event" )
	bool CanAutomaticallyReset() const { return mCanBeAutomaticallyReset; }
	/** Returns the world's time at which the event has last finished, in seconds; 0 if it has not since play began. */
	UFUNCTION( BlueprintPure, Category = "World Event" )
	float GetLastFinishTimestamp() const { return mLastFinishTimestamp; }

	/** Returns whether every player's pawn is farther away than the event's radius. */
	bool IsFarFromPlayers() const;

	/** Changes the state and tells everybody. Refused on a client, and while another change is under way. Returns whether the state has changed. */
	bool SetWorldEventState( EWorldEventState newState );

	// Called on the server and on clients when the state has changed.
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventTriggered();
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventReset();
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventFinished();

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnWorldEventTriggered;

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnWorldEventReset;

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnWorldEventFinished;

private:
	/** Also called by the server when it has changed the state. */
	UFUNCTION()
	void OnRep_WorldEventState();

	/** Loads the event's content into the world, or unloads it. The data layer takes the change to the clients. */
	void SetDataLayerActive( bool active );

	/** The event neither starts by chance nor is reset by itself while a player is within this distance. */
	UPROPERTY( EditAnywhere, Category = "World Event" )
	float mEventRadius = 50000.f;

	UPROPERTY( EditAnywhere, Category = "World Event" )
	bool mCanBeAutomaticallyTriggered = true;

	UPROPERTY( EditAnywhere, Category = "World Event" )
	bool mCanBeAutomaticallyReset = true;

	UPROPERTY( EditAnywhere, Category = "World Event" )
	TObjectPtr<UDataLayerAsset> mDataLayer;

	UPROPERTY( EditAnywhere, Instanced, Category = "World Event" )
	TArray<TObjectPtr<UKRWorldEventBehavior>> mWorldEventBehaviors;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_WorldEventState )
	EWorldEventState mState = EWorldEventState::Inactive;

	bool mIsChangingState = false;
	float mLastFinishTimestamp = 0.f;
};
