#include "Tests/KRGameplayTest.h"

#include "HAL/ThreadingBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameplayTest)

void UKRGameplayTest::StartTest()
{
	mIsRunning = true;
	OnTestStarted();
}

void UKRGameplayTest::AddMessage( EKRGameplayTestMessageLevel level, const FText& text, const FString& context, int32 numFramesToSkip )
{
	mMessages.Add( { level, text, context } );
}

void UKRGameplayTest::FinishTest( EKRGameplayTestResult result )
{
	if( !mIsRunning )
	{
		return;
	}
	check( IsInGameThread() );
	const bool HasError = mMessages.ContainsByPredicate(
		[]( const FKRGameplayTestMessage& message ) { return message.Level == EKRGameplayTestMessageLevel::Error; } );
	mResult = result == EKRGameplayTestResult::Passed && HasError ? EKRGameplayTestResult::Failed : result;
	mIsRunning = false;
}
