/*
 * Checks that the platform's online backend can answer a query for each statistic that the user
 * subsystem names; only the success of a query counts, not the value it returns. OnTestStarted
 * sends one query per name and joins their futures into one, whose continuation hops to the game
 * thread and lets ReportMissingStats log the failures and finish the test. The queries may
 * complete on other threads, so the collected outcomes are shared under a lock until the last one
 * is in.
 */
#include "Tests/KRGameplayTest_OnlineStats.h"

#include "Async/Async.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "HAL/CriticalSection.h"
#include "LocalUserInfo.h"
#include "Misc/ScopeLock.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineUserInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameplayTest_OnlineStats )

namespace
{
	/** The name of a statistic whose query has failed; empty if it was read. */
	using FMissingStat = TOptional<FString>;

	void OnQueryStatsComplete( TPromise<FMissingStat>& promise, const FString& statName, const UE::Online::TOnlineResult<UE::Online::FQueryStats>& result )
	{
		promise.SetValue( result.IsOk() ? FMissingStat() : FMissingStat( statName ) );
	}

	TFuture<FMissingStat> QueryOneStat( UE::Online::IStats& stats, const UE::Online::FAccountId& account, const FString& statName )
	{
		// The callback and this function share the promise, so it outlives this call when the
		// query completes later, and it is still there for GetFuture when the query completes at
		// once.
		const auto Promise = MakeShared<TPromise<FMissingStat>, ESPMode::ThreadSafe>();
		stats.QueryStats( { account, account, { statName } } )
			.OnComplete( [ Promise, statName ]( const UE::Online::TOnlineResult<UE::Online::FQueryStats>& result )
				{ OnQueryStatsComplete( *Promise, statName, result ); } );
		return Promise->GetFuture();
	}

	/** Returns a future of all outcomes, in the order in which the queries complete. They may complete on any thread. */
	TFuture<TArray<FMissingStat>> CombineQueries( TArray<TFuture<FMissingStat>>& queries )
	{
		// Without queries no continuation would ever run to fulfil the promise, so the empty
		// result is handed out here and the test passes.
		if( queries.IsEmpty() )
		{
			return MakeFulfilledPromiseFuture( TArray<FMissingStat>() );
		}
		struct FOutcomes
		{
			FCriticalSection Lock;
			TArray<FMissingStat> All;
			TPromise<TArray<FMissingStat>> Promise;
		};
		const auto Outcomes = MakeShared<FOutcomes, ESPMode::ThreadSafe>();
		for( TFuture<FMissingStat>& Query : queries )
		{
			// The number of queries is copied, since the caller's array may be gone when a late
			// query completes.
			Query.Next(
				[ Outcomes, NumQueries = queries.Num() ]( const FMissingStat& outcome )
				{
					bool IsLast;
					{
						const FScopeLock Guard( &Outcomes->Lock );
						Outcomes->All.Add( outcome );
						IsLast = Outcomes->All.Num() == NumQueries;
					}
					// Only the callback that adds the last outcome gets here, so nobody else
					// writes to the list now. The value is set outside the lock because this may
					// run the continuation straight away.
					if( IsLast )
					{
						Outcomes->Promise.SetValue( Outcomes->All );
					}
				} );
		}
		return Outcomes->Promise.GetFuture();
	}

	/** Calls the function in the game thread: at once if this is it. */
	void RunInGameThread( TUniqueFunction<void()> function )
	{
		if( IsInGameThread() )
		{
			function();
		}
		else
		{
			AsyncTask( ENamedThreads::GameThread, MoveTemp( function ) );
		}
	}
}

void UKRGameplayTest_OnlineStats::OnTestStarted()
{
	Super::OnTestStarted();

	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	// A failed step makes the rest of this chain null, so a single check below covers them all.
	const UGameInstance* const GameInstance = Controller && Controller->IsLocalController() ? Controller->GetGameInstance() : nullptr;
	const UCommonUserSubsystem* const Users = GameInstance ? GameInstance->GetSubsystem<UCommonUserSubsystem>() : nullptr;
	const ULocalUserInfo* const User = Users ? Users->GetUserInfoForLocalPlayer( Controller->GetLocalPlayer() ) : nullptr;
	const UOnlineUserBackendLink* const Link = User ? User->GetPlatformBackend() : nullptr;
	const UOnlineIntegrationBackend* const Backend = IsValid( Link ) ? Link->GetOnlineBackend() : nullptr;
	if( !IsValid( Backend ) || !Backend->StatsInterface )
	{
		AddError( FText::AsCultureInvariant( TEXT( "Could not query stats." ) ), FString(), 1 );
		FinishTest( EKRGameplayTestResult::Failed );
		return;
	}

	TArray<FString> StatNames = Users->StatNames;
	// A name that is in both lists is queried twice, and reported twice if it fails.
	for( const TPair<FString, FString>& Entry : Users->StatEntries )
	{
		StatNames.Add( Entry.Key );
	}
	TArray<TFuture<FMissingStat>> Queries;
	for( const FString& StatName : StatNames )
	{
		Queries.Add( QueryOneStat( *Backend->StatsInterface, Link->GetAccountId(), StatName ) );
	}
	CombineQueries( Queries ).Next(
		[ Self = TWeakObjectPtr<ThisClass>( this ), BackendName = Backend->BackendName ]( const TArray<FMissingStat>& outcomes )
		{
			// The outcomes are copied because the task may run after this continuation has
			// returned.
			RunInGameThread(
				[ Self, BackendName, outcomes ]
				{
					// The test object may have been destroyed while the queries ran, so this is
					// checked in the game thread, right before its use.
					if( Self.IsValid() )
					{
						Self->ReportMissingStats( BackendName, outcomes );
					}
				} );
		} );
}

void UKRGameplayTest_OnlineStats::ReportMissingStats( FName backendName, const TArray<TOptional<FString>>& outcomes )
{
	EKRGameplayTestResult Result = EKRGameplayTestResult::Passed;
	for( const FMissingStat& Missing : outcomes )
	{
		if( Missing.IsSet() )
		{
			const FString Text = FString::Printf(
				TEXT( "Stat Query Failed for backend \"%s\" - Missing Stat: \"%s\"" ), *backendName.ToString(), *Missing.GetValue() );
			AddError( FText::FromString( Text ), FString(), 1 );
			Result = EKRGameplayTestResult::Failed;
		}
	}
	FinishTest( Result );
}
