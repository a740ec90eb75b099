#include "Tests/KRGameplayTest_OnlineStats.h"

#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "LocalUserInfo.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineUserInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameplayTest_OnlineStats)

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
		const auto Promise = MakeShared<TPromise<FMissingStat>, ESPMode::ThreadSafe>();
		stats.QueryStats( { account, account, { statName } } )
			.OnComplete( [ Promise, statName ]( const UE::Online::TOnlineResult<UE::Online::FQueryStats>& result )
				{ OnQueryStatsComplete( *Promise, statName, result ); } );
		return Promise->GetFuture();
	}

	/** Returns a future of all outcomes, in the order in which the queries complete. They must all complete on one thread. */
	TFuture<TArray<FMissingStat>> CombineQueries( TArray<TFuture<FMissingStat>>& queries )
	{
		if( queries.IsEmpty() )
		{
			return MakeFulfilledPromiseFuture( TArray<FMissingStat>() );
		}
		const auto Promise = MakeShared<TPromise<TArray<FMissingStat>>, ESPMode::ThreadSafe>();
		const auto Outcomes = MakeShared<TArray<FMissingStat>, ESPMode::ThreadSafe>();
		for( TFuture<FMissingStat>& Query : queries )
		{
			Query.Next(
				[ Promise, Outcomes, NumQueries = queries.Num() ]( const FMissingStat& outcome )
				{
					Outcomes->Add( outcome );
					if( Outcomes->Num() == NumQueries )
					{
						Promise->SetValue( *Outcomes );
					}
				} );
		}
		return Promise->GetFuture();
	}
}

void UKRGameplayTest_OnlineStats::OnTestStarted()
{
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	const UCommonUserSubsystem* const Users = GetWorld()->GetGameInstance()->GetSubsystem<UCommonUserSubsystem>();
	const ULocalUserInfo* const User = Controller && Users ? Users->GetUserInfoForLocalPlayer( Controller->GetLocalPlayer() ) : nullptr;
	const UOnlineUserBackendLink* const Link = User ? User->GetPlatformBackend() : nullptr;
	const UOnlineIntegrationBackend* const Backend = Link ? Link->GetOnlineBackend() : nullptr;
	if( !Backend || !Backend->StatsInterface )
	{
		AddMessage( EKRGameplayTestMessageLevel::Error, FText::FromString( TEXT( "Could not query stats." ) ), FString(), 1 );
		FinishTest( EKRGameplayTestResult::Failed );
		return;
	}

	TArray<TFuture<FMissingStat>> Queries;
	for( const FString& StatName : Users->StatNames )
	{
		Queries.Add( QueryOneStat( *Backend->StatsInterface, Link->GetAccountId(), StatName ) );
	}
	CombineQueries( Queries ).Next(
		[ Self = TWeakObjectPtr<ThisClass>( this ), BackendName = Backend->BackendName ]( const TArray<FMissingStat>& outcomes )
		{
			if( Self.IsValid() )
			{
				Self->ReportMissingStats( BackendName, outcomes );
			}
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
			AddMessage( EKRGameplayTestMessageLevel::Error, FText::FromString( Text ), FString(), 1 );
			Result = EKRGameplayTestResult::Failed;
		}
	}
	FinishTest( Result );
}
