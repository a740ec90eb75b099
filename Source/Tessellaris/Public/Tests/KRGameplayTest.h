#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRGameplayTest.generated.h"

enum class EKRGameplayTestMessageLevel : uint8
{
	Info,
	Warning,
	Error,
};

enum class EKRGameplayTestResult : uint8
{
	Undetermined,
	Passed,
	Failed,
	TimedOut,
};

/** One line of a gameplay test's report. */
struct FKRGameplayTestMessage
{
	EKRGameplayTestMessageLevel Level;
	FText Text;
	FString Context;
};

/** A test that plays in the world of its outer. Game thread only. */
// TODO(Tests): the test's states, time limit and events, its place in the test manager, and the source location as a message's context.
UCLASS( Abstract )
class TESSELLARIS_API UKRGameplayTest : public UObject
{
	GENERATED_BODY()

public:
	void StartTest();
	void AddMessage( EKRGameplayTestMessageLevel level, const FText& text, const FString& context, int32 numFramesToSkip );
	/** Ends a running test. A test that holds an error cannot pass. */
	void FinishTest( EKRGameplayTestResult result );

	EKRGameplayTestResult GetResult() const { return mResult; }
	const TArray<FKRGameplayTestMessage>& GetMessages() const { return mMessages; }

	/** The name that people read. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Gameplay Test" )
	FText mDisplayName;

protected:
	virtual void OnTestStarted() {}

private:
	bool mIsRunning = false;
	EKRGameplayTestResult mResult = EKRGameplayTestResult::Undetermined;
	TArray<FKRGameplayTestMessage> mMessages;
};
