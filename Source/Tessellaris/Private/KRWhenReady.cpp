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
	return !Actor || ( IsValid( Actor ) && !Actor->IsActorBeingDestroyed() && Actor->IsActorInitialized() );
}

void UKRWhenReady::Wait( UWorld& world, UObject& listener, FIsReady isReady, const void* identity, TFunction<void()>&& function )
{
	UKRWhenReady* const Self = world.GetSubsystem<UKRWhenReady>();
	if( !Self || world.bIsTearingDown )
	{
		return;
	}
	FQueue* Queue = Self->mQueues.FindByPredicate( [ isReady ]( const FQueue& queue ) { return queue.IsReady == isReady; } );
	if( !Queue )
	{
		Queue = &Self->mQueues.Emplace_GetRef( isReady );
	}
	FWaitingCall& Call = Queue->Calls.FindOrAdd( { FObjectKey( &listener ), identity } );
	if( !Call.Function )
	{
		Call = { &listener, Self->mNumCalls++, MoveTemp( function ) };
	}
	if( !Self->mIsTimerSet )
	{
		Self->mIsTimerSet = true;
		world.GetTimerManager().SetTimerForNextTick( Self, &UKRWhenReady::CallReady );
	}
}

void UKRWhenReady::CallReady()
{
	UWorld* const World = GetWorld();
	for( int32 Index = mQueues.Num() - 1; Index >= 0; --Index )
	{
		if( mQueues[ Index ].IsReady( World ) )
		{
			for( auto& [ Key, Call ] : mQueues[ Index ].Calls )
			{
				mReadyCalls.Add( MoveTemp( Call ) );
			}
			mQueues.RemoveAt( Index );
		}
	}
	mReadyCalls.Sort( []( const FWaitingCall& a, const FWaitingCall& b ) { return a.Number < b.Number; } );
	for( const FWaitingCall& Call : mReadyCalls )
	{
		if( !World->bIsTearingDown && IsStillInPlay( Call.Listener.Get() ) )
		{
			Call.Function();
		}
	}
	mReadyCalls.Reset();

	mIsTimerSet = !mQueues.IsEmpty();
	if( mIsTimerSet )
	{
		World->GetTimerManager().SetTimerForNextTick( this, &UKRWhenReady::CallReady );
	}
}

void UKRWhenReady::Forget( const UObject* listener )
{
	const UWorld* const World = listener->GetWorld();
	UKRWhenReady* const Self = World ? World->GetSubsystem<UKRWhenReady>() : nullptr;
	if( !Self )
	{
		return;
	}
	for( FQueue& Queue : Self->mQueues )
	{
		for( auto It = Queue.Calls.CreateIterator(); It; ++It )
		{
			if( It->Value.Listener == listener )
			{
				It.RemoveCurrent();
			}
		}
	}
	for( FWaitingCall& Call : Self->mReadyCalls )
	{
		if( Call.Listener == listener )
		{
			Call.Listener = nullptr;
		}
	}
}

void UKRWhenReady::Deinitialize()
{
	mQueues.Empty();
	Super::Deinitialize();
}
