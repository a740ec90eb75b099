/*
 * Holds the steps that spawning and clean-up cheats share. It keeps no state, so each call works
 * on its arguments alone. For a spawn, the hit found by TraceView serves as the center for
 * ChooseSpawnPlaces, after LimitNum has capped the number. For a clean-up, IsAbandoned picks the
 * bodies and TakeOutOfVehicle frees them before they are destroyed.
 */
#include "Debug/KRCheatHelpers.h"

#include "Algo/AllOf.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "WheeledVehicles/KRDriveablePawn.h"

int32 KRCheats::LimitNum( int32 num )
{
	UE_CLOG( num > MaxNumAtOnce, LogCheatManager, Warning, TEXT( "A cheat gives at most %i at once, and was asked for %i" ), MaxNumAtOnce, num );
	return FMath::Min( num, MaxNumAtOnce );
}

bool KRCheats::IsConcrete( const UClass* inClass ) { return IsValid( inClass ) && !inClass->HasAnyClassFlags( CLASS_Abstract | CLASS_NewerVersionExists ); }

bool KRCheats::TraceView( const AKRCharacterPlayer& character, double distance, ECollisionChannel channel, FHitResult& out_hit )
{
	const FVector Start = character.GetPawnViewLocation();
	FCollisionQueryParams Parameters;
	Parameters.AddIgnoredActor( &character );
	return character.GetWorld()->LineTraceSingleByChannel( out_hit, Start, Start + character.GetBaseAimRotation().Vector() * distance, channel, Parameters );
}

TArray<FVector> KRCheats::ChooseSpawnPlaces( const FVector& center, int32 num, double spacing, const TFunction<void( FVector& )>& adjust )
{
	constexpr int32 MaxTries = 10;
	TArray<FVector> Places;
	for( int32 Index = 0; Index < num; ++Index )
	{
		FVector Place;
		bool IsFree = false;
		for( int32 Try = 0; Try < MaxTries && !IsFree; ++Try )
		{
			const double Angle = FMath::FRand() * 360.0;
			const double Distance = FMath::FRand() * num * spacing;
			Place = center + FRotator( 0.0, Angle, 0.0 ).Vector() * Distance;
			if( adjust )
			{
				adjust( Place );
			}
			IsFree = Algo::AllOf( Places, [ & ]( const FVector& other ) { return FVector::DistSquared2D( other, Place ) >= FMath::Square( spacing ); } );
		}
		// After ten failed tries the last place is kept although it is too close to another, so
		// the result has exactly num entries, or none if num is below 1. With num 4 and spacing
		// 200, places lie up to 800 from the center before adjust moves them.
		Places.Add( Place );
	}
	return Places;
}

bool KRCheats::IsAbandoned( const AKRCharacterPlayer& character )
{
	const AKRDriveablePawn* const Vehicle = character.GetDrivenVehicle();
	// A player who drives controls the vehicle and not the body, so a body without a controller
	// still counts as used while a player controls its vehicle.
	return !character.IsPossessed() && !character.IsPawnControlled() && !( IsValid( Vehicle ) && Vehicle->IsPlayerControlled() );
}

void KRCheats::TakeOutOfVehicle( const AKRCharacterPlayer& body )
{
	// Only the driver is taken out. If the vehicle names someone else or nobody as its driver,
	// nothing happens.
	if( AKRDriveablePawn* const Vehicle = body.GetDrivenVehicle(); IsValid( Vehicle ) && Vehicle->GetDriver() == &body )
	{
		Vehicle->Server_DriverLeave();
	}
}
