#pragma once

#include "AkGameplayTypes.h"
#include "CoreMinimal.h"
#include "Engine/TimerHandle.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "KRMusicManager.generated.h"

class AKRPlayerControllerBase;
class APlayerController;
class AWorldSettings;
class UAkAudioEvent;
class UAkRtpc;
class UAkSwitchValue;
class UKRGameInstance;
class UKRMapArea;

/**
 * Plays the music, on a game object of its own in the sound engine.
 *
 * This class tells of the local player's situation. The content subclass named in the configuration decides what is played and when. There is one
 * manager for each game instance. It lives across map changes, and also on a dedicated server, where it never hears of a player.
 */
UCLASS( Blueprintable, config=Engine )
class TESSELLARIS_API UKRMusicManager : public UObject
{
	GENERATED_BODY()

public:
	/** Creates a music manager of the configured class, or of this class if the configured one cannot be used. */
	static UKRMusicManager* CreateMusicManager( UKRGameInstance* GameInstance );

	/** Returns the music manager of the world's game instance, or null. */
	UFUNCTION( BlueprintPure, Category = "Music", meta = ( WorldContext = "worldContext" ) )
	static UKRMusicManager* Get( const UObject* worldContext );
	static UKRMusicManager* Get( const UWorld* world );

	void BeginDestroy() override;

	/** Prepares the manager for a world, which may be null. */
	void Init( UWorld* world );

	/** Makes the manager hear of the map areas that a local player enters. */
	void OnPlayerControllerBeginPlay( APlayerController* playerController );
	/** Takes the number of creatures that attack the local player. A change between none and some is a change of the combat status. */
	void UpdateIncomingAttackers( int32 numAttackers );

	UFUNCTION( BlueprintPure, Category = "Music" )
	bool IsInCombat() const { return mIsInCombat; }

	// --- What the content plays with ---

	UFUNCTION( BlueprintCallable, Category = "Music" )
	void PostEvent( UAkAudioEvent* event, int32 callbackMask, const FOnAkPostEventCallback& postEventCallback );

	/** Sets a parameter, which is named by the asset or, without one, by the text. */
	UFUNCTION( BlueprintCallable, Category = "Music" )
	void SetRTPCValue( const UAkRtpc* rtpcValue, float value, int32 interpolationTimeMs, const FString& rtpc );

	/** Sets a switch, which is named by the asset or, without one, by the texts. */
	UFUNCTION( BlueprintCallable, Category = "Music" )
	void SetSwitch( const UAkSwitchValue* switchValue, const FString& switchGroup, const FString& switchState );

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Music" )
	void Play();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Music" )
	void Pause();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Music" )
	void Stop();

protected:
	/** Called for each world that the game instance enters. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Music" )
	void NotifyInit( UWorld* world, AWorldSettings* worldSettings );
	UFUNCTION( BlueprintImplementableEvent, Category = "Music" )
	void OnPlayerNearBaseChanged( bool isNear );
	UFUNCTION( BlueprintImplementableEvent, Category = "Music" )
	void OnCombatStatusChanged( bool inCombat );
	UFUNCTION( BlueprintNativeEvent, Category = "Music" )
	void OnPlayerEnteredArea( AKRPlayerControllerBase* playerController, TSubclassOf<UKRMapArea> newArea );

	/** Returns the number of the game object that the music plays on. */
	virtual uint64 GetAkGameObjectID() const { return 16; }

	/** The seconds between two tests whether the player is near a base. */
	UPROPERTY( EditDefaultsOnly, Category = "Music" )
	float mUpdateInterval = 5.f;

	/** The distance within which factory buildings count as a base, in cm. */
	UPROPERTY( EditDefaultsOnly, Category = "Music" )
	float mFactoryCloseDistance = 10000.f;

	/** Whether the map area that was entered last had been visited before. */
	UPROPERTY( BlueprintReadOnly, Category = "Music" )
	bool mHasPlayerAlreadyVisitedArea = false;

	UPROPERTY( config )
	FSoftClassPath mMusicManagerClassName;

private:
	void OnMapLoaded( UWorld* world );
	/** Tests whether the local players are near a base. */
	void Update();
	void SetIsPlayerNearBase( bool isNear );

	FTimerHandle mUpdateTimerHandle;
	bool mIsPlayerNearBase = false;
	bool mIsInCombat = false;
	int32 mLastIncomingAttackers = 0;
};
