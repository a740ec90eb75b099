/*
 * Holds functions back until a readiness test accepts the world, then calls each of them once.
 * Wait files a function under its test and key, and CallReady polls the tests every tick for as
 * long as a queue is left. StopWaiting and Forget withdraw calls before that. They all share
 * mQueues without a lock, so they belong on the thread that runs the timers.
 */
#include "KRWhenReady.h"

#include "GameFramework/Actor.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWhenReady )

/** Returns whether the object exists, and the actor that it is or belongs to has not ended play. */
static bool IsStillInPlay( const UObject* listener )
{
	if( !IsValid( listener ) )
	{
		return false;
	}
	const AActor* const Actor = listener->IsA<AActor>() ? static_cast<const AActor*>( listener ) : listener->GetTypedOuter<AActor>();
	// An object outside any actor passes. An actor that is not initialized fails, and CallReady
	// then drops its call.
	return !Actor || ( IsValid( Actor ) && !Actor->IsActorBeingDestroyed() && Actor->IsActorInitialized() );
}

UKRWhenReady::FQueue* UKRWhenReady::FindQueue( FIsReady isReady )
{
	return mQueues.FindByPredicate( [ isReady ]( const FQueue& queue ) { return queue.IsReady == isReady; } );
}

void UKRWhenReady::Wait( UWorld& world, FIsReady isReady, const FCallKey& key, TFunction<void()>&& function )
{
	UKRWhenReady* const Self = world.GetSubsystem<UKRWhenReady>();
	if( !Self || world.bIsTearingDown )
	{
		return;
	}
	FQueue* Queue = Self->FindQueue( isReady );
	if( !Queue )
	{
		Queue = &Self->mQueues.Emplace_GetRef( isReady );
	}
	FWaitingCall& Call = Queue->Calls.FindOrAdd( key );
	// A call that already waits under this key keeps its function and its place; the new function
	// is dropped.
	if( !Call.Function )
	{
		Call = { Self->mNumCalls++, MoveTemp( function ) };
	}
	// The flag stays true while CallReady runs, so a function that waits again sets no second
	// timer. CallReady renews it at its end.
	if( !Self->mIsTimerSet )
	{
		Self->mIsTimerSet = true;
		world.GetTimerManager().SetTimerForNextTick( Self, &UKRWhenReady::CallReady );
	}
}

void UKRWhenReady::StopWaiting( const UWorld& world, FIsReady isReady, const FCallKey& key )
{
	UKRWhenReady* const Self = world.GetSubsystem<UKRWhenReady>();
	if( FQueue* const Queue = Self ? Self->FindQueue( isReady ) : nullptr )
	{
		Queue->Calls.Remove( key );
	}
}

void UKRWhenReady::CallReady()
{
	struct FReadyCall
	{
		uint64 Number;
		FIsReady IsReady;
		FCallKey Key;
	};
	UWorld* const World = GetWorld();
	// Collected first and called later, because the functions may add or remove calls and so
	// change the queues under a running loop.
	TArray<FReadyCall> ReadyCalls;
	for( const FQueue& Queue : mQueues )
	{
		if( Queue.IsReady( World ) )
		{
			for( const auto& [ Key, Call ] : Queue.Calls )
			{
				ReadyCalls.Add( { Call.Number, Queue.IsReady, Key } );
			}
		}
	}
	// Restores the order of waiting across queues: with calls 0 and 2 in one queue and 1 in
	// another, they run as 0, 1, 2.
	ReadyCalls.Sort( []( const FReadyCall& a, const FReadyCall& b ) { return a.Number < b.Number; } );

	for( const FReadyCall& Ready : ReadyCalls )
	{
		// An earlier function may have ended the wait of this one, or even the world.
		FQueue* const Queue = FindQueue( Ready.IsReady );
		FWaitingCall Call;
		// The call leaves the queue before it runs, so its function may wait again under the same
		// key.
		if( Queue && Queue->Calls.RemoveAndCopyValue( Ready.Key, Call ) && IsStillInPlay( Ready.Key.Key.ResolveObjectPtr() ) )
		{
			Call.Function();
		}
	}
	mQueues.RemoveAll( []( const FQueue& queue ) { return queue.Calls.IsEmpty(); } );

	mIsTimerSet = !mQueues.IsEmpty();
	if( mIsTimerSet )
	{
		World->GetTimerManager().SetTimerForNextTick( this, &UKRWhenReady::CallReady );
	}
}

void UKRWhenReady::Forget( const UObject* listener )
{
	const UWorld* const World = listener->GetWorld();
	if( UKRWhenReady* const Self = World ? World->GetSubsystem<UKRWhenReady>() : nullptr )
	{
		for( FQueue& Queue : Self->mQueues )
		{
			for( auto It = Queue.Calls.CreateIterator(); It; ++It )
			{
				// Only the listener's part of the key is compared, so all its calls go, whatever
				// they wait for.
				if( It->Key.Key == FObjectKey( listener ) )
				{
					It.RemoveCurrent();
				}
			}
		}
	}
}

void UKRWhenReady::Deinitialize()
{
	mQueues.Empty();
	Super::Deinitialize();
}
