/*
 * Declares the helper types of the session tests: item states to save and replicate, remote call
 * objects with different rules for taking part, and subclasses of game classes that record what
 * happens to them. Most of the recording goes into plain members that a test reads afterwards. The
 * server and its component work through statics, which a test can reach without an instance and
 * which carry over from one world to the next.
 */
#pragma once

#include "Character/KRUseState.h"
#include "GameFramework/GameSession.h"
#include "KRDynamicStruct.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRRemoteCallObject.h"
#include "KRSubsystem.h"
#include "Map/KRMapArea.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "UObject/CoreNet.h"
#include "SessionTypes.generated.h"

/** What a connection knows of no object. */
UCLASS()
class UTestEmptyPackageMap : public UPackageMap
{
	GENERATED_BODY()

public:
	virtual bool SerializeObject(FArchive& Ar, UClass* InClass, UObject*& Obj, FNetworkGUID* OutNetGUID = nullptr) override
	{
		/* Reading yields null, whereas writing leaves the caller's pointer as it was. Both report
		   that the object was not mapped. */
		Obj = Ar.IsLoading() ? nullptr : Obj;
		return false;
	}
};

/** What an item would remember. */
USTRUCT()
struct FTestItemState
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	float Fuel = 1.f;

	UPROPERTY(SaveGame)
	FString Note;

	/* An object reference beside plain values, so that the state also covers members that cannot
	   be copied as mere bytes or text. */
	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Tape;
};

/* Adds a member to an inherited state, so a value of this type has Fuel, Note and Tape as well as
   Tuning. */
USTRUCT()
struct FTestTunedItemState : public FTestItemState
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	int32 Tuning = 7;
};

/** An item with an item inside. */
USTRUCT()
struct FTestBoxState
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	FKRDynamicStruct Content;
};

/** The same members under another type. */
USTRUCT()
struct FTestOtherState
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	float Fuel = 1.f;
};

/** Holds item states as an inventory does. */
UCLASS()
class UTestStateHolder : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TArray<FKRDynamicStruct> States;
};

UCLASS()
class ATestStateActor : public AActor
{
	GENERATED_BODY()

public:
	ATestStateActor();
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	/* Replicated as a property of an actor, so the dynamic struct takes the engine's usual path
	   for actor properties. */
	UPROPERTY(Replicated)
	FKRDynamicStruct State;
};

/** Asks the server a question, and tells which object heard it. */
UCLASS()
class UAskingRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	UFUNCTION(Server, Reliable)
	void Server_Ask(int32 Question);

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	/* Is not replicated. The question therefore shows up just on the object whose server
	   implementation ran, and the asking client's own object keeps 0. */
	int32 Heard = 0;

private:
	/* Gives the class a replicated property of its own, which GetLifetimeReplicatedProps has to
	   list. */
	UPROPERTY(Replicated)
	bool mForceNetField_UAskingRemoteCallObject = false;
};

UCLASS(Abstract)
class UAbstractRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()
};

/** Takes part only when somebody registers it. */
UCLASS()
class ULateRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/* Declines for every game mode, so the object has to be registered by an explicit call. */
	virtual bool ShouldRegisterRemoteCallObject(const AKRGameMode* GameMode) const override { return false; }
};

/** Has its map manager already when the others are made, as from a save. */
UCLASS()
class ALoadedGameState : public AKRGameState
{
	GENERATED_BODY()

public:
	virtual void Init() override;
};

UCLASS()
class UTestMapArea : public UKRMapArea
{
	GENERATED_BODY()
};

/** Counts the events of a game state. */
UCLASS()
class USessionListener : public UObject
{
	GENERATED_BODY()

public:
	/* Must be a UFUNCTION, because dynamic delegates bind their listeners by function name. */
	UFUNCTION()
	void OnEvent() { ++NumEvents; }
	UFUNCTION()
	void OnTime(float timeLeft) { Times.Add(timeLeft); }

	UFUNCTION()
	void OnArea(TSubclassOf<UKRMapArea> mapArea) { ++NumEvents; }

	/* OnEvent and OnArea share this counter, so a listener bound to both shows their sum. OnTime
	   leaves it alone and adds to Times instead. */
	int32 NumEvents = 0;
	TArray<float> Times;
};

UCLASS()
class UTestUseState_Plain : public UKRUseState
{
	GENERATED_BODY()
};

UCLASS()
class UTestUseState_Detailed : public UKRUseState
{
	GENERATED_BODY()

public:
	UTestUseState_Detailed()
	{
		/* Both flags differ from UTestUseState_Plain, which keeps what its base sets. */
		mWantAdditonalData = true;
		mIsUsableState = true;
	}
};

UCLASS()
class ATestGameSession : public AGameSession
{
	GENERATED_BODY()
};

/** Tells in which order the game mode called. */
UCLASS()
class UTestServerComponent : public UKRDedicatedServerGameModeComponentInterface
{
	GENERATED_BODY()

public:
	virtual void OnInitGame(const FString& MapName, const FString& Options, FString& ErrorMessage) override;
	virtual void OnBeginPlay() override { Calls.Add(TEXT("OnBeginPlay")); }
	virtual void OnEndPlay(const EEndPlayReason::Type EndPlayReason) override { Calls.Add(TEXT("OnEndPlay")); }
	/* Answers the opposite of what it is given, true for false and false for true, so a caller
	   that ignores the answer can be told from one that uses it. */
	virtual bool FilterShouldSkipOnboarding(bool ShouldSkipOnboarding) const override { return !ShouldSkipOnboarding; }
	virtual TSubclassOf<AGameSession> GetGameSessionClass(TSubclassOf<AGameSession> ConfiguredClass) const override;

	/* Static, so the entries outlive the component and its world, and several components write
	   into the same list. */
	static TArray<FString> Calls;
};

/** A dedicated server that takes part while a test wants it. */
UCLASS()
class USessionTestServer : public UGameInstanceSubsystem, public IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	/* Is read when a game instance decides on its subsystems, so it has to be set before that
	   instance is initialized. A later change neither adds nor removes the server. */
	static bool bIsThere;

	virtual bool ShouldCreateSubsystem(UObject* Outer) const override { return bIsThere; }
	virtual bool HandleStartGameInstance() override { return false; }
	virtual UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent(AKRGameMode* GameMode) override;
	virtual USessionMigrationSequence* CreateOnlineSession(const FCommonSessionCreationSettings& Settings) override { return nullptr; }
	virtual FEncryptionKeyResponse ProcessEncryptionToken(const FString& EncryptionToken) override { return FEncryptionKeyResponse(); }
	virtual EEncryptionFailureAction GetEncryptionFailureAction() override { return EEncryptionFailureAction::RejectConnection; }

private:
	/* The property keeps the component from being garbage collected while the server holds it. */
	UPROPERTY()
	TObjectPtr<UTestServerComponent> Component;
};
