#include "World/KRTimeSubsystem.h"

#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTimeSubsystem)

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mTimeOfDaySubsystem ); }

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mTimeOfDaySubsystem );
}

void AKRTimeOfDaySubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() && mNumberOfPassedDays < 0 )
	{
		const AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() );
		mNumberOfPassedDays = 0;
		mDaySeconds = Settings ? Settings->mStartTimeOfDay * 3600.f : 0.f;
	}

	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	const bool IsLengthGiven = GameMode && ( GameMode->GetDayLength() >= 0.f || GameMode->GetNightLength() >= 0.f );
	UE_CLOG( IsLengthGiven, LogGame, Warning, TEXT( "Day and night were given a length, but the time of day stands still" ) );
}

void AKRTimeOfDaySubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTimeOfDaySubsystem, mNumberOfPassedDays );
}

void AKRTimeOfDaySubsystem::UpdateDayState( bool isDay )
{
	if( mIsDayCached != isDay )
	{
		mIsDayCached = isDay;
		mOnDayStateDelegate.Broadcast( isDay );
	}
}
