#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/ScriptMacros.h"
#include "UObject/SoftObjectPtr.h"
#include "KRGameplayTest.generated.h"

class AKRBuildable;
class AKRTestManager;
class FJsonObject;
class UCanvas;
struct FFrame;

UENUM( BlueprintType )
enum class EKRGameplayTestState : uint8
{
	None,
	Running,
	Finished, // It has a result, and stays for a moment so that people can look at what it built.
	Ended // What it built is gone. The test manager removes the test.
};

UENUM( BlueprintType )
enum class EKRGameplayTestResult : uint8
{
	Undetermined,
	Passed,
	Failed,
	TimedOut
};

UENUM( BlueprintType )
enum class EKRGameplayTestMessageLevel : uint8
{
	Info,
	Warning,
	Error
};

/** Says for what a test is meant. */
UENUM( BlueprintType, meta=(Bitflags) )
enum class EKRGameplayTestFlags : uint8
{
	None = 0,
	AutomationTest = 1
};

/** One line of a gameplay test's report. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRGameplayTestMessage
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Gameplay Test" )
	EKRGameplayTestMessageLevel Level = EKRGameplayTestMessageLevel::Info;

	UPROPERTY( BlueprintReadOnly, Category = "Gameplay Test" )
	FText Message;

	/** Where in the code the message was added. */
	UPROPERTY( BlueprintReadOnly, Category = "Gameplay Test" )
	FString Context;
};

/** The report of a gameplay test. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRGameplayTestResult
{
	GENERATED_BODY()

	FKRGameplayTestResult();

	/** Returns the metadata as JSON on one line; empty if there is no metadata object. */
	FString GetMetadataText() const;

	UPROPERTY( BlueprintReadOnly, Category = "Gameplay Test" )
	EKRGameplayTestResult TestResult = EKRGameplayTestResult::Undetermined;

	/** In the order in which they were added. */
	UPROPERTY( BlueprintReadOnly, Category = "Gameplay Test" )
	TArray<FKRGameplayTestMessage> Messages;

	/** String fields that the test has added. Copies of the report share this object. */
	TSharedPtr<FJsonObject> Metadata;

	/** The seconds that the test ran; 0 until it is finished. */
	float Duration = 0.f;
};

DECLARE_MULTICAST_DELEGATE_OneParam( FOnGameplayTestStateChanged, class UKRGameplayTest* );

/**
 * A test that plays in a running world, on the server. The test manager, which is its outer, starts and ticks it.
 *
 * A test that has started runs until FinishTest or its time limit, and ends after a short delay. All actors that it owns are then removed. An object
 * runs only once. Game thread only.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRGameplayTest : public UObject
{
	GENERATED_BODY()

public:
	// UObject
	UWorld* GetWorld() const override;
	/** Returns the nearest native class as the type, and the short name of the test's package as the name. */
	FPrimaryAssetId GetPrimaryAssetId() const override;

	// --- The report. The functions for messages name the caller if the context is empty. ---

	/** Adds a message to the report. The native context skips stackOffset callers. */
	UFUNCTION( BlueprintCallable, CustomThunk, Category = "Gameplay Test" )
	void AddMessage( EKRGameplayTestMessageLevel messageLevel, const FText& message, const FString& context = TEXT( "" ), int32 stackOffset = 0 );
	DECLARE_FUNCTION( execAddMessage );

	UFUNCTION( BlueprintCallable, CustomThunk, Category = "Gameplay Test" )
	void AddInfo( const FText& message, const FString& context = TEXT( "" ), int32 stackOffset = 0 );
	DECLARE_FUNCTION( execAddInfo );

	UFUNCTION( BlueprintCallable, CustomThunk, Category = "Gameplay Test" )
	void AddWarning( const FText& message, const FString& context = TEXT( "" ), int32 stackOffset = 0 );
	DECLARE_FUNCTION( execAddWarning );

	/** Adds an error. A test with an error cannot pass. */
	UFUNCTION( BlueprintCallable, CustomThunk, Category = "Gameplay Test" )
	void AddError( const FText& message, const FString& context = TEXT( "" ), int32 stackOffset = 0 );
	DECLARE_FUNCTION( execAddError );

	/** Sets a field of the report's metadata. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	void AddTestMetadata( const FString& metadataKey, const FString& metadataValue );

	/** Returns a copy of the report, which shares its metadata. */
	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	FKRGameplayTestResult GetGameplayTestResult() const { return mTestResult; }

	/** Returns whether the report has a message of the level Error. */
	bool HasAnyErrorMessagesInLog() const;

	// --- The run ---

	/** Finishes a running test; ignored in any other state. A test that has an error fails instead of passing. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	void FinishTest( EKRGameplayTestResult testResult );

	/** Gives the test an actor, which is dismantled and destroyed when the test ends. Ignores null. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	void AddTestActor( AActor* testActor );

	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	EKRGameplayTestState GetGameplayTestState() const { return mTestState; }

	/** Returns null if the outer is no test manager. */
	UFUNCTION( BlueprintPure, Category = "Gameplay Test" )
	AKRTestManager* GetTestManager() const;

	// --- For the test manager ---

	/** Moves the test on by one state; to skip one is a fatal error. The state None changes nothing. */
	void Internal_TransitionToState( EKRGameplayTestState state );
	void Internal_Tick( float dt );
	/** Writes the state and the report on the canvas. */
	virtual void DrawDebug( UCanvas* canvas );
	static FColor GetDebugColorForLevel( EKRGameplayTestMessageLevel level );

	/** Broadcast after each change of the state. */
	FOnGameplayTestStateChanged mOnStateChanged;

	/** The test whose native hook or event is running, or null. The functions that spawn buildings for tests give them to it. */
	static UKRGameplayTest* ActiveGameplayTest;

	/** The name that people read. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gameplay Test" )
	FText mDisplayName;

	/** The seconds after which a running test has failed; 0 or less for no limit. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gameplay Test" )
	float mMaximumTestDuration = 60.f;

	/** A set of EKRGameplayTestFlags. The search for tests reads it on the default object. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gameplay Test", meta=(Bitmask, BitmaskEnum="/Script/Tessellaris.EKRGameplayTestFlags") )
	int32 GameplayTestFlags = 0;

	/** The map that a test runner should open for this test, with its URL options. The test manager does not read them. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gameplay Test" )
	TSoftObjectPtr<UWorld> TestMapOverride;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gameplay Test" )
	FString TestMapOptionsOverride;

protected:
	// Subclasses extend these hooks. Each calls the event of the same name.
	virtual void OnTestStarted();
	virtual void OnTestFinished();
	/** Also removes what the test has built. */
	virtual void OnTestEnded();
	/** Also counts the running time, and applies the time limit. */
	virtual void TickRunningTest( float dt );

	UFUNCTION( BlueprintImplementableEvent, Category = "Gameplay Test", meta=(DisplayName="On Test Started") )
	void K2_OnTestStarted();
	UFUNCTION( BlueprintImplementableEvent, Category = "Gameplay Test", meta=(DisplayName="On Test Finished") )
	void K2_OnTestFinished( EKRGameplayTestResult testResult );
	UFUNCTION( BlueprintImplementableEvent, Category = "Gameplay Test", meta=(DisplayName="On Test Ended") )
	void K2_OnTestEnded();
	UFUNCTION( BlueprintImplementableEvent, Category = "Gameplay Test", meta=(DisplayName="Tick Running Test") )
	void K2_TickRunningTest( float dt );
	UFUNCTION( BlueprintImplementableEvent, Category = "Gameplay Test", meta=(DisplayName="Draw Debug") )
	void K2_DrawDebug( UCanvas* canvas );

private:
	/** A building of a class that may become a lightweight. Its actor is then gone, but the test still owns the lightweight. */
	struct FOwnedLightweight
	{
		TWeakObjectPtr<AKRBuildable> Buildable;
		TWeakObjectPtr<UClass> Class;
		FTransform Transform;
	};

	/** Sets the result and the duration, and moves the test to Finished. The test must be running. */
	void FinishWithResult( EKRGameplayTestResult result );
	void KillTestSpawnedActors();
	void RemoveOwnedLightweights();

	/** Returns the file and the line of a native caller. */
	static FString CaptureStackTraceContext( int32 stackOffset );
	/** Returns the path of the event of content that is making a call. */
	static FString CaptureScriptContext( const FFrame& frame );
	/** Reads the arguments of a call from a script and adds the message. */
	static void AddMessageFromScript( UObject* test, FFrame& stack, EKRGameplayTestMessageLevel level, int32 extraOffset );

	UPROPERTY( Transient )
	TArray<TObjectPtr<AActor>> mTestOwnedActors;

	/** The seconds spent in the states Running and Finished. */
	float mRunningTime = 0.f;
	float mFinishedTime = 0.f;

	UPROPERTY( Transient )
	EKRGameplayTestState mTestState = EKRGameplayTestState::None;

	UPROPERTY( Transient )
	FKRGameplayTestResult mTestResult;

	TArray<FOwnedLightweight> mOwnedLightweights;
};
