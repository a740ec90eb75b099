/*
 * Runs a gameplay test through its states and keeps its report. A test moves from Running to
 * Finished to Ended, one step at a time on the game thread; each step calls the native hook, which
 * calls the script hook, and then tells the listeners. Internal_Tick drives this: it ticks a
 * running test, stops it when its time is up, and ends a finished one after a delay. Messages and
 * metadata gather in the result on the way, and actors added to the test are removed when it ends.
 */
#include "Tests/KRGameplayTest.h"

#include "Buildables/KRBuildable.h"
#include "Buildables/KRDismantleInterface.h"
#include "Dom/JsonObject.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformStackWalk.h"
#include "HAL/ThreadingBase.h"
#include "Misc/AutomationTest.h"
#include "Misc/PackageName.h"
#include "Serialization/JsonSerializer.h"
#include "Tests/KRTestManager.h"
#include "UObject/Package.h"
#include "UObject/Script.h"
#include "UObject/Stack.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameplayTest )

static TAutoConsoleVariable<float> CVarGameplayTestFinishDelay( TEXT( "KRTestManager.GameplayTestFinishDelay" ), 3.f,
	TEXT(
		"Amount of time to wait until transitioning test from Finished state to Ended state. Can be used to view the results of the test before it is discarded. Ignored on Build Machines and when running Automation Tests." ) );

// Set only while a test's hooks run. The guards restore the former value, so a hook that runs
// inside another one does not clear it too early.
UKRGameplayTest* UKRGameplayTest::ActiveGameplayTest = nullptr;

FKRGameplayTestResult::FKRGameplayTestResult()
	: Metadata( MakeShared<FJsonObject>() )
{}

FString FKRGameplayTestResult::GetMetadataText() const
{
	FString Text;
	if( Metadata )
	{
		// Written on one line without spacing. An object without fields gives "{}", while a
		// missing one gives an empty string.
		FJsonSerializer::Serialize( Metadata.ToSharedRef(), TJsonWriterFactory<TCHAR, TCondensedJsonPrintPolicy<TCHAR>>::Create( &Text ) );
	}
	return Text;
}

UWorld* UKRGameplayTest::GetWorld() const
{
	// Default objects and archetypes belong to no world. A live test takes the world of its outer,
	// which GetTestManager expects to be the test manager.
	return HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) || !GetOuter() ? nullptr : GetOuter()->GetWorld();
}

FPrimaryAssetId UKRGameplayTest::GetPrimaryAssetId() const
{
	const UClass* Type = GetClass();
	// Script classes are skipped up to the first native one, so script tests derived from the same
	// native class share an asset type. The loop always ends, as UObject is native.
	while( !Type->IsNative() )
	{
		Type = Type->GetSuperClass();
	}
	// A running test lies in the package of its world, and is still addressed by that of its class.
	return FPrimaryAssetId( Type->GetFName(), FPackageName::GetShortFName( GetClass()->GetOutermost()->GetFName() ) );
}

AKRTestManager* UKRGameplayTest::GetTestManager() const { return Cast<AKRTestManager>( GetOuter() ); }

// ---------------------------------------------------------------------------------------------------------------------
// The report

void UKRGameplayTest::AddMessage( EKRGameplayTestMessageLevel messageLevel, const FText& message, const FString& context, int32 stackOffset )
{
	FKRGameplayTestMessage& Message = mTestResult.Messages.AddDefaulted_GetRef();
	Message.Level = messageLevel;
	Message.Message = message;
	// The native stack is walked only if the caller gave no context. The offset counts the frames
	// to leave out.
	Message.Context = context.IsEmpty() ? CaptureStackTraceContext( stackOffset ) : context;
}

void UKRGameplayTest::AddInfo( const FText& message, const FString& context, int32 stackOffset )
{
	// The extra one stands for the frame of this wrapper, which lies between the caller and
	// AddMessage. The other two wrappers do the same.
	AddMessage( EKRGameplayTestMessageLevel::Info, message, context, stackOffset + 1 );
}

void UKRGameplayTest::AddWarning( const FText& message, const FString& context, int32 stackOffset )
{
	AddMessage( EKRGameplayTestMessageLevel::Warning, message, context, stackOffset + 1 );
}

void UKRGameplayTest::AddError( const FText& message, const FString& context, int32 stackOffset )
{
	AddMessage( EKRGameplayTestMessageLevel::Error, message, context, stackOffset + 1 );
}

FString UKRGameplayTest::CaptureStackTraceContext( int32 stackOffset )
{
	// One more is added for this function itself. AddInfo with offset 0 passes on 1, so two frames
	// are ignored here and a single one is fetched.
	const TArray<FProgramCounterSymbolInfo> Frames = FPlatformStackWalk::GetStack( stackOffset + 1, 1 );
	return Frames.IsEmpty() ? FString::Printf( TEXT( "[Native: %s:%d]" ), TEXT( "Unknown" ), 1 )
							: FString::Printf( TEXT( "[Native: %s:%d]" ), *FString( Frames[ 0 ].Filename ), Frames[ 0 ].LineNumber );
}

FString UKRGameplayTest::CaptureScriptContext( const FFrame& frame ) { return FString::Printf( TEXT( "[Script: %s]" ), *frame.Node->GetPathName() ); }

void UKRGameplayTest::AddMessageFromScript( UObject* test, FFrame& stack, EKRGameplayTestMessageLevel level, int32 extraOffset )
{
	FText Message;
	FString Context;
	int32 StackOffset = 0;
	// The arguments have to be read in the order in which the script function declares them, and
	// all of them before P_FINISH. That includes the offset, although a script context does not
	// depend on it.
	stack.StepCompiledIn<FTextProperty>( &Message );
	stack.StepCompiledIn<FStrProperty>( &Context );
	stack.StepCompiledIn<FIntProperty>( &StackOffset );
	if( Context.IsEmpty() )
	{
		// Outside of any event, as from a console, the call itself is all that is known.
		const TConstArrayView<const FFrame*> Callers = FBlueprintContextTracker::Get().GetCurrentScriptStack();
		// The last entry is the innermost script function that is running.
		Context = CaptureScriptContext( Callers.IsEmpty() ? stack : *Callers.Last() );
	}
	// The context is never empty by now, so AddMessage stores it and doesn't walk the native
	// stack.
	CastChecked<UKRGameplayTest>( test )->AddMessage( level, Message, Context, extraOffset );
}

DEFINE_FUNCTION( UKRGameplayTest::execAddMessage )
{
	EKRGameplayTestMessageLevel Level = EKRGameplayTestMessageLevel::Info;
	// The level is the first argument, so it must be read before AddMessageFromScript takes the
	// rest.
	Stack.StepCompiledIn<FEnumProperty>( &Level );
	AddMessageFromScript( P_THIS, Stack, Level, 0 );
	P_FINISH;
}

DEFINE_FUNCTION( UKRGameplayTest::execAddInfo )
{
	AddMessageFromScript( P_THIS, Stack, EKRGameplayTestMessageLevel::Info, 1 );
	P_FINISH;
}

DEFINE_FUNCTION( UKRGameplayTest::execAddWarning )
{
	AddMessageFromScript( P_THIS, Stack, EKRGameplayTestMessageLevel::Warning, 1 );
	P_FINISH;
}

DEFINE_FUNCTION( UKRGameplayTest::execAddError )
{
	AddMessageFromScript( P_THIS, Stack, EKRGameplayTestMessageLevel::Error, 1 );
	P_FINISH;
}

void UKRGameplayTest::AddTestMetadata( const FString& metadataKey, const FString& metadataValue )
{
	if( mTestResult.Metadata )
	{
		// A key that is already there gets the new value.
		mTestResult.Metadata->SetStringField( metadataKey, metadataValue );
	}
}

bool UKRGameplayTest::HasAnyErrorMessagesInLog() const
{
	return mTestResult.Messages.ContainsByPredicate(
		[]( const FKRGameplayTestMessage& message ) { return message.Level == EKRGameplayTestMessageLevel::Error; } );
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

void UKRGameplayTest::Internal_TransitionToState( EKRGameplayTestState state )
{
	check( IsInGameThread() );
	if( state != EKRGameplayTestState::None )
	{
		// States can't be skipped, repeated or reversed: a finished test can go only to Ended.
		// Passing None avoids this check, changes nothing and just informs the listeners.
		check( int32( state ) == int32( mTestState ) + 1 );
		// The state changes before the hook is called. FinishTest works only on a running test, so
		// the start hook could not finish it otherwise.
		mTestState = state;
	}
	switch( state )
	{
	case EKRGameplayTestState::None: break;
	case EKRGameplayTestState::Running: OnTestStarted(); break;
	case EKRGameplayTestState::Finished: OnTestFinished(); break;
	case EKRGameplayTestState::Ended: OnTestEnded(); break;
	}
	// The start hook may have finished the test. That change has been broadcast already, and its summary must not be logged twice.
	if( state == mTestState || state == EKRGameplayTestState::None )
	{
		mOnStateChanged.Broadcast( this );
	}
}

void UKRGameplayTest::Internal_Tick( float dt )
{
	check( IsInGameThread() );
	if( mTestState == EKRGameplayTestState::Running )
	{
		TickRunningTest( dt );
	}
	else if( mTestState == EKRGameplayTestState::Finished )
	{
		mFinishedTime += dt;
		// On a build machine or in automation the first tick after the finish ends the test.
		// Otherwise, with the default of 3 seconds and ticks of 0.5, the sixth one does.
		if( GIsBuildMachine || GIsAutomationTesting || mFinishedTime >= CVarGameplayTestFinishDelay.GetValueOnGameThread() )
		{
			Internal_TransitionToState( EKRGameplayTestState::Ended );
		}
	}
}

void UKRGameplayTest::FinishTest( EKRGameplayTestResult testResult )
{
	check( IsInGameThread() );
	// Only the first call counts; later ones are ignored and leave the result as it is.
	if( mTestState == EKRGameplayTestState::Running )
	{
		// A logged error turns a pass into a failure. Other results are kept.
		FinishWithResult( testResult == EKRGameplayTestResult::Passed && HasAnyErrorMessagesInLog() ? EKRGameplayTestResult::Failed : testResult );
	}
}

void UKRGameplayTest::FinishWithResult( EKRGameplayTestResult result )
{
	// Duration and result have to be stored before the transition, since the finish hook and the
	// listeners read them. The time of the current tick is not in yet: a test that finishes itself
	// in its third tick of 0.1 seconds has a duration of 0.2.
	mTestResult.Duration = mRunningTime;
	mTestResult.TestResult = result;
	Internal_TransitionToState( EKRGameplayTestState::Finished );
}

void UKRGameplayTest::OnTestStarted()
{
	const TGuardValue<UKRGameplayTest*> Active( ActiveGameplayTest, this );
	mRunningTime = 0.f;
	K2_OnTestStarted();
}

void UKRGameplayTest::OnTestFinished()
{
	const TGuardValue<UKRGameplayTest*> Active( ActiveGameplayTest, this );
	// The metadata is added before the script hook, which can therefore read or overwrite it.
	AddTestMetadata( TEXT( "TestDuration" ), FString::Printf( TEXT( "%.2f" ), mRunningTime ) );
	// This counts the actors that were added, including those destroyed since.
	AddTestMetadata( TEXT( "ActorsSpawned" ), FString::FromInt( mTestOwnedActors.Num() ) );
	K2_OnTestFinished( mTestResult.TestResult );
}

void UKRGameplayTest::OnTestEnded()
{
	const TGuardValue<UKRGameplayTest*> Active( ActiveGameplayTest, this );
	// The script hook comes first, while the actors of the test are still there to be looked at.
	K2_OnTestEnded();
	KillTestSpawnedActors();
}

void UKRGameplayTest::TickRunningTest( float dt )
{
	check( IsInGameThread() );
	const TGuardValue<UKRGameplayTest*> Active( ActiveGameplayTest, this );
	K2_TickRunningTest( dt );
	mRunningTime += dt;
	// A maximum of zero or less means that there is no time limit.
	if( mMaximumTestDuration > 0.f && mRunningTime >= mMaximumTestDuration )
	{
		AddError( FText::AsCultureInvariant( FString::Printf( TEXT( "Test timed out after %.2f seconds" ), mMaximumTestDuration ) ), FString(), 1 );
		// The script tick above may have finished the test already. A second transition to
		// Finished would fail the check on the order of states.
		if( mTestState == EKRGameplayTestState::Running )
		{
			FinishWithResult( EKRGameplayTestResult::TimedOut );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The actors of the test

void UKRGameplayTest::AddTestActor( AActor* testActor )
{
	if( !testActor )
	{
		return;
	}
	mTestOwnedActors.Add( testActor );
	AKRBuildable* const Buildable = Cast<AKRBuildable>( testActor );
	if( Buildable && Buildable->ManagedByLightweightBuildableSubsystem() )
	{
		// The lightweight subsystem can take over such a building and do away with its actor.
		// Class and transform are noted to find it again, so the building must be in its final
		// place when it is added.
		mOwnedLightweights.Add( { Buildable, Buildable->GetClass(), Buildable->GetActorTransform() } );
	}
}

void UKRGameplayTest::KillTestSpawnedActors()
{
	// This must run before the actors are destroyed. A building that still has its actor is left
	// to the loop below; with the actor gone it would look like a lightweight, and another one at
	// the same place could be removed for it.
	RemoveOwnedLightweights();
	// The list is moved out first, so whatever dismantling or destroying an actor does to
	// mTestOwnedActors can't upset the iteration.
	for( AActor* const Actor : TArray<TObjectPtr<AActor>>( MoveTemp( mTestOwnedActors ) ) )
	{
		// Actors may have been destroyed during the test, and their entries stay in the list.
		if( IsValid( Actor ) && !Actor->IsActorBeingDestroyed() )
		{
			if( Actor->GetClass()->ImplementsInterface( UKRDismantleInterface::StaticClass() ) )
			{
				IKRDismantleInterface::Execute_Dismantle( Actor );
			}
			Actor->Destroy();
		}
	}
	mTestOwnedActors.Empty();
}

void UKRGameplayTest::RemoveOwnedLightweights()
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	for( const FOwnedLightweight& Owned : mOwnedLightweights )
	{
		// A search makes sense only if the class is still loaded and the actor is gone. In other
		// cases the entry is passed over.
		const TArray<FRuntimeBuildableInstanceData>* const OfClass = Lightweights && Owned.Class.IsValid() && !Owned.Buildable.IsValid()
			? Lightweights->GetAllRuntimeInstanceData().Find( Owned.Class.Get() )
			: nullptr;
		// Lightweights are appended, so of two at the same place the test's own is the later one.
		const int32 Index = OfClass ? OfClass->FindLastByPredicate( [ &Owned ]( const FRuntimeBuildableInstanceData& lightweight )
										  { return lightweight.IsValid() && lightweight.Transform.Equals( Owned.Transform ); } )
									: INDEX_NONE;
		if( Index != INDEX_NONE )
		{
			// The index is looked up afresh for each building, so changes that a removal makes to
			// the array do not affect the next one.
			Lightweights->RemoveByInstanceIndex( Owned.Class.Get(), Index );
		}
	}
	mOwnedLightweights.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Debug text

FColor UKRGameplayTest::GetDebugColorForLevel( EKRGameplayTestMessageLevel level )
{
	switch( level )
	{
	case EKRGameplayTestMessageLevel::Info: return FColor::Silver;
	case EKRGameplayTestMessageLevel::Warning: return FColor::Yellow;
	// Errors are red, and so is a level that has no case of its own.
	default: return FColor::Red;
	}
}

void UKRGameplayTest::DrawDebug( UCanvas* canvas )
{
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	// Seeding with the object's ID gives a test the same color in every frame and helps to tell
	// several tests apart.
	const FColor OwnColor = FColor::MakeRandomSeededColor( int32( GetUniqueID() ) );
	const FString State = StaticEnum<EKRGameplayTestState>()->GetNameStringByValue( int64( mTestState ) );

	Display.SetDrawColor( OwnColor );
	Display.DrawString( FString::Printf( TEXT( "%s (%s)" ), *mDisplayName.ToString(), *GetClass()->GetName() ), 0.f );
	Display.DrawString( FString::Printf( TEXT( "State: %s" ), *State ), 5.f );
	Display.DrawString( FString::Printf( TEXT( "Time: %.2f/%.2f s" ), mRunningTime, mMaximumTestDuration ), 5.f );
	for( const FKRGameplayTestMessage& Message : mTestResult.Messages )
	{
		Display.SetDrawColor( GetDebugColorForLevel( Message.Level ) );
		Display.DrawString( FString::Printf( TEXT( "%s %s" ), *Message.Message.ToString(), *Message.Context ), 10.f );
	}
	// The messages have changed the draw color, so it is set back for the lines that follow.
	Display.SetDrawColor( OwnColor );

	// The result is shown only during the delay between Finished and Ended.
	if( mTestState == EKRGameplayTestState::Finished )
	{
		const FString Result = StaticEnum<EKRGameplayTestResult>()->GetNameStringByValue( int64( mTestResult.TestResult ) );
		Display.DrawString( FString::Printf( TEXT( "Test Result: %s (took %.2fs)" ), *Result, mTestResult.Duration ), 5.f );
		if( mTestResult.Metadata )
		{
			Display.DrawString( mTestResult.GetMetadataText(), 5.f );
		}
	}
	// The script draws last, below the standard lines if it uses the same display manager.
	K2_DrawDebug( canvas );
}
