/*
 * Each cheat setter stores its flag and then reports telemetry, and a replicated change of the
 * no-power flag is copied into the advanced game settings of the machine that receives it.
 */
#include "KRGameState.h"

#include "Engine/World.h"
#include "KRConstants.h"
#include "Settings/KRAdvancedGameSettings.h"

void AKRGameState::SetCheatNoCost( bool noCost )
{
	mCheatNoCost = noCost;
	SubmitCheatTelemetry();
}

void AKRGameState::SetCheatNoPower( bool noPower )
{
	mCheatNoPower = noPower;
	SubmitCheatTelemetry();
}

void AKRGameState::SetCheatNoFuel( bool noFuel )
{
	mCheatNoFuel = noFuel;
	SubmitCheatTelemetry();
}

void AKRGameState::OnRep_CheatNoPower()
{
	if( IKROptionInterface* const Options = GetWorld()->GetSubsystem<UKRAdvancedGameSettings>() )
	{
		Options->ForceSetOptionValue( KRGameRules::NoPower, FVariant( mCheatNoPower ), this );
	}
}
