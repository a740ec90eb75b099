#pragma once

#include "Buildables/KRBuildablePowerPole.h"
#include "Buildables/KRBuildableWire.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "Hologram/KRPowerPoleHologram.h"
#include "Hologram/KRWireHologram.h"
#include "KRWireEnds.h"
#include "Math/RotationMatrix.h"
#include "Progression/KRRecipe.h"

/** What the free-standing pole and the wall pole have in common. They derive from different holograms, but their members have the same names. */
template<class TPole> struct TPowerPoleLogic
{
	static constexpr const TCHAR* WireInName = TEXT( "WireIn" );
	static constexpr const TCHAR* WireOutName = TEXT( "WireOut" );

	// --- Connections ---

	static void ChooseSnapConnections( TPole& pole )
	{
		pole.mSnapConnection = nullptr;
		pole.mPowerTowerSnapConnection = nullptr;
		for( UKRCircuitConnectionComponent* const Connection : TInlineComponentArray<UKRCircuitConnectionComponent*>( &pole ) )
		{
			if( !pole.mPowerTowerSnapConnection && KRWireEnds::IsTower( Connection ) )
			{
				pole.mPowerTowerSnapConnection = Connection;
			}
			else if( !pole.mSnapConnection )
			{
				pole.mSnapConnection = Connection;
			}
		}
		if( !pole.mSnapConnection )
		{
			pole.mSnapConnection = pole.mPowerTowerSnapConnection;
		}
	}

	/** Returns the pole's connection for the new wire that runs to a far end. */
	static UKRCircuitConnectionComponent* GetEndConnection( const TPole& pole, const UKRCircuitConnectionComponent* farEnd )
	{
		return KRWireEnds::IsTower( farEnd ) ? pole.mPowerTowerSnapConnection : pole.mSnapConnection;
	}

	static bool IsTowerWire( const AKRBuildableWire& wire )
	{
		return KRWireEnds::IsTower( wire.GetConnection( 0 ) ) || KRWireEnds::IsTower( wire.GetConnection( 1 ) );
	}

	/** Remembers the marker of a component that has just been set up, if that is a power connection. */
	static void FindConnectionMesh( TPole& pole, const USceneComponent* component )
	{
		if( Cast<UKRPowerConnectionComponent>( component ) )
		{
			for( USceneComponent* const Child : component->GetAttachChildren() )
			{
				if( UStaticMeshComponent* const Mesh = Cast<UStaticMeshComponent>( Child ) )
				{
					pole.mPowerConnectionMesh = Mesh;
					return;
				}
			}
		}
	}

	static void TurnConnectionMeshToViewer( const TPole& pole, const FHitResult& hit )
	{
		if( pole.mPowerConnectionMesh )
		{
			pole.mPowerConnectionMesh->SetWorldRotation( FRotationMatrix::MakeFromZX( FVector::UpVector, hit.TraceStart - hit.TraceEnd ).ToQuat() );
		}
	}

	// --- Upgrades ---

	/** Returns the actor if it is a pole of the same type and of another class, else null. */
	static AKRBuildablePowerPole* AsUpgradeTarget( const TPole& pole, AActor* actor )
	{
		AKRBuildablePowerPole* const Other = pole.CanReplace( actor ) ? Cast<AKRBuildablePowerPole>( actor ) : nullptr;
		const AKRBuildablePowerPole* const Defaults = Other ? pole.template GetDefaultBuildable<AKRBuildablePowerPole>() : nullptr;
		return Defaults && Defaults->GetPowerPoleType() == Other->GetPowerPoleType() ? Other : nullptr;
	}

	/** Takes the actor's place if the pole can replace it. Returns false, and has no target, if it cannot. */
	static bool SetUpgradeTarget( TPole& pole, AActor* actor )
	{
		pole.mUpgradeTarget = AsUpgradeTarget( pole, actor );
		if( !pole.mUpgradeTarget )
		{
			return false;
		}
		pole.SetActorTransform( actor->GetActorTransform() );
		pole.mWireSplitStep = EWireSplitStep::NotStarted;
		ResetByproductHolograms( pole );
		return true;
	}

	static bool TryUpgrade( TPole& pole, const FHitResult& hit ) { return SetUpgradeTarget( pole, IsSplitting( pole ) ? nullptr : hit.GetActor() ); }

	// --- Lining up with a wire ---

	static bool IsSplitting( const TPole& pole ) { return pole.mWireSplitStep != EWireSplitStep::NotStarted; }

	/** Returns whether the pole stands on a wire and waits for the press. It can then be placed anywhere. */
	static bool IsLinedUp( const TPole& pole ) { return IsValid( pole.mSnapWire ) && !IsSplitting( pole ); }

	static bool AlignWithLine(
		const TPole& pole, const AKRBuildableWire& wire, const FVector& from, const FVector& to, FVector& location, FRotator& out_rotation )
	{
		const UKRCircuitConnectionComponent* const Connection = IsTowerWire( wire ) ? pole.mPowerTowerSnapConnection : pole.mSnapConnection;
		if( !IsValid( Connection ) )
		{
			return false;
		}
		const FVector Direction = ( to - from ).GetSafeNormal();
		location = from + Direction * ( ( location - from ) | Direction ) - Connection->GetRelativeLocation();
		out_rotation = ( from - to ).GetSafeNormal2D().Rotation();
		return true;
	}

	static bool TrySnapToWire( TPole& pole, const FHitResult& hit )
	{
		if( IsSplitting( pole ) || pole.GetParentHologram() )
		{
			return false;
		}

		AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( hit.GetActor() );
		FVector Location = hit.Location;
		FRotator Rotation = FRotator::ZeroRotator;
		if( !pole.AlignWithWire( Wire, Location, Rotation ) )
		{
			ResetByproductHolograms( pole );
			return false;
		}

		if( Wire != pole.mSnapWire )
		{
			HighlightSnapWire( pole, false );
			pole.mSnapWire = Wire;
			HighlightSnapWire( pole, true );
			pole.OnSnap();
		}
		pole.SetActorLocationAndRotation( Location, Rotation );
		pole.UpdateRotationValuesFromTransform();
		return true;
	}

	static void HighlightSnapWire( const TPole& pole, bool isHighlighted )
	{
		if( !IsValid( pole.mSnapWire ) || !pole.IsLocalHologram() )
		{
			return;
		}
		AKRCharacterPlayer* const Builder = Cast<AKRCharacterPlayer>( pole.GetConstructionInstigator() );
		if( isHighlighted )
		{
			IKRDismantleInterface::Execute_StartIsLookedAtForDismantle( pole.mSnapWire, Builder );
		}
		else
		{
			IKRDismantleInterface::Execute_StopIsLookedAtForDismantle( pole.mSnapWire, Builder );
		}
	}

	// --- The split ---

	/** Calls a function with each child wire that exists, and with the end of the old wire to which it belongs. */
	static void ForEachWire( const TPole& pole, TFunctionRef<void( AKRWireHologram& wire, int32 end )> function )
	{
		AKRWireHologram* const Wires[] = { pole.mWireHologramIn, pole.mWireHologramOut };
		for( int32 End = 0; End < 2; ++End )
		{
			if( IsValid( Wires[ End ] ) )
			{
				function( *Wires[ End ], End );
			}
		}
	}

	static int32 CountEnabledWires( const TPole& pole )
	{
		int32 Num = 0;
		ForEachWire( pole, [ &Num ]( const AKRWireHologram& wire, int32 ) { Num += wire.IsDisabled() ? 0 : 1; } );
		return Num;
	}

	static bool DoMultiStepPlacement( TPole& pole, bool isInputFromARelease )
	{
		if( pole.mUpgradeTarget )
		{
			return !isInputFromARelease;
		}
		if( IsSplitting( pole ) )
		{
			pole.mWireSplitStep = EWireSplitStep::Ready;
			return true;
		}
		if( !IsValid( pole.mSnapWire ) || !SpawnWireChildHolograms( pole ) )
		{
			return true;
		}

		StretchWiresToPole( pole );
		ForEachWire( pole, [ isInputFromARelease ]( AKRWireHologram& wire, int32 ) { wire.DoMultiStepPlacement( isInputFromARelease ); } );
		pole.mSnapWire->SetActorEnableCollision( false );
		pole.mWireWithoutCollision = pole.mSnapWire;
		HighlightSnapWire( pole, false );
		pole.mWireSplitStep = EWireSplitStep::Started;
		return false;
	}

	/** Returns the recipe of the wires that replace mSnapWire, which must be set; null if the pole cannot split it. */
	static TSubclassOf<UKRRecipe> GetSplitRecipe( const TPole& pole )
	{
		if( pole.GetParentHologram() )
		{
			return nullptr;
		}
		const TSubclassOf<UKRRecipe> Recipe = pole.mSnapWire->GetBuiltWithRecipe() ? pole.mSnapWire->GetBuiltWithRecipe() : pole.mDefaultPowerLineRecipe;
		return KRWireEnds::IsRecipePlacedWith<AKRWireHologram>( Recipe ) ? Recipe : nullptr;
	}

	/** Spawns the child wires that are missing, disabled. Returns false if there is no recipe for them. */
	static bool SpawnWireChildHolograms( TPole& pole )
	{
		const TSubclassOf<UKRRecipe> Recipe = GetSplitRecipe( pole );
		const auto Spawn = [ & ]( TObjectPtr<AKRWireHologram>& wire, FName name )
		{
			if( !IsValid( wire ) && Recipe )
			{
				wire = CastChecked<AKRWireHologram>(
					AKRHologram::SpawnChildHologramFromRecipe( &pole, name, Recipe, pole.GetOwner(), pole.GetActorLocation() ) );
				wire->SetDisabled( true );
				// After a short click the release validates the wire, with no frame in between that would reset it.
				wire->ResetConstructDisqualifiers();
			}
			return IsValid( wire );
		};
		return Spawn( pole.mWireHologramIn, WireInName ) && Spawn( pole.mWireHologramOut, WireOutName );
	}

	/** Enables the child wires between the ends of mSnapWire and the pole. */
	static void StretchWiresToPole( const TPole& pole )
	{
		ForEachWire( pole,
			[ &pole ]( AKRWireHologram& wire, int32 end )
			{
				UKRCircuitConnectionComponent* const FarEnd = pole.mSnapWire->GetConnection( end );
				wire.SetConnection( 0, FarEnd );
				wire.SetConnection( 1, GetEndConnection( pole, FarEnd ) );
				wire.SetDisabled( false );
			} );
		MoveWiresToPole( pole );
	}

	static void MoveWiresToPole( const TPole& pole )
	{
		ForEachWire( pole,
			[]( AKRWireHologram& wire, int32 )
			{
				if( const UKRCircuitConnectionComponent* const PoleSide = wire.GetConnection( 1 ) )
				{
					wire.SetActorLocation( PoleSide->GetComponentLocation() );
				}
			} );
	}

	static void RestoreWireCollision( TPole& pole )
	{
		// A wire that the split has dismantled must not be aimed at while it dissolves.
		if( AKRBuildableWire* const Wire = pole.mWireWithoutCollision.Get(); FHologramHelpers::IsStanding( Wire ) )
		{
			Wire->SetActorEnableCollision( true );
		}
		pole.mWireWithoutCollision.Reset();
	}

	/** Lets go of the wire and disables the child wires. The step is not changed. */
	static void ResetByproductHolograms( TPole& pole )
	{
		RestoreWireCollision( pole );
		HighlightSnapWire( pole, false );
		pole.mSnapWire = nullptr;
		ForEachWire( pole,
			[]( AKRWireHologram& wire, int32 )
			{
				wire.SetConnection( 0, nullptr );
				wire.SetConnection( 1, nullptr );
				wire.SetDisabled( true );
			} );
	}

	/** Returns how far the build gun must reach to drag a pole along a tower wire; unset if its own range will do. */
	static TOptional<float> GetSplitRange( const TPole& pole )
	{
		const AKRBuildGun* const BuildGun = pole.GetOwningBuildGun();
		if( BuildGun && IsValid( pole.mSnapWire ) && pole.mWireSplitStep == EWireSplitStep::Started && IsTowerWire( *pole.mSnapWire )
			&& BuildGun->GetDefaultBuildGunRange() < pole.mSnapWire->mMaxPowerTowerLength )
		{
			return pole.mSnapWire->mMaxPowerTowerLength;
		}
		return {};
	}

	// --- The construct message ---

	static TSubclassOf<AKRHologram> GetAllowedChildClass( const TPole& pole, FName childName )
	{
		return !pole.GetParentHologram() && ( childName == WireInName || childName == WireOutName ) ? AKRWireHologram::StaticClass() : nullptr;
	}

	static void FindWiresByName( TPole& pole )
	{
		pole.mWireHologramIn = Cast<AKRWireHologram>( pole.FindChildHologramByName( WireInName ) );
		pole.mWireHologramOut = Cast<AKRWireHologram>( pole.FindChildHologramByName( WireOutName ) );
	}

	/** Derives the step from the wires that a message has named. The step is not sent, and the server never hears the release. */
	static void TakeSplitFromMessage( TPole& pole )
	{
		RestoreWireCollision( pole );
		pole.mWireSplitStep = CountEnabledWires( pole ) > 0 ? EWireSplitStep::Ready : EWireSplitStep::NotStarted;

		// Naming a wire spares the pole its checks. Without a split, only a pole that has no recipe for the new wires has a reason to.
		if( IsLinedUp( pole ) && ( pole.GetParentHologram() || GetSplitRecipe( pole ) ) )
		{
			ResetByproductHolograms( pole );
		}
	}

	// --- Checks and construction ---

	/** Adds a disqualifier to a pole that is splitting, unless both new wires can take the old one's place. */
	static void CheckSplit( TPole& pole )
	{
		UKRCircuitConnectionComponent* PoleSides[ 2 ];
		if( !DoWiresReplaceSnapWire( pole ) )
		{
			pole.AddConstructDisqualifier( UKRCDWireSnap::StaticClass() );
		}
		else if( !AssignPoleSides( pole, pole, PoleSides ) )
		{
			pole.AddConstructDisqualifier( UKRCDWireTooManyConnections::StaticClass() );
		}
	}

	static bool DoWiresReplaceSnapWire( const TPole& pole )
	{
		if( !FHologramHelpers::IsStanding( pole.mSnapWire ) || CountEnabledWires( pole ) < 2 )
		{
			return false;
		}
		bool DoAllFit = true;
		ForEachWire( pole,
			[ & ]( const AKRWireHologram& wire, int32 end )
			{
				const UKRCircuitConnectionComponent* const FarEnd = pole.mSnapWire->GetConnection( end );
				const UKRCircuitConnectionComponent* const PoleSide = GetEndConnection( pole, FarEnd );
				DoAllFit &= FarEnd && PoleSide && wire.GetConnection( 0 ) == FarEnd && wire.GetConnection( 1 ) == PoleSide;
			} );
		return DoAllFit;
	}

	/** Gives each end of mSnapWire the first connection of an actor that suits it and has room. The actor is the hologram or the built pole. */
	static bool AssignPoleSides( const TPole& pole, const AActor& actor, UKRCircuitConnectionComponent* ( &out_poleSides )[ 2 ] )
	{
		const TInlineComponentArray<UKRPowerConnectionComponent*> Connections( &actor );
		for( int32 End = 0; End < 2; ++End )
		{
			UKRPowerConnectionComponent* const* const Found = Connections.FindByPredicate(
				[ & ]( const UKRPowerConnectionComponent* connection )
				{
					const int32 NumTaken = End == 1 && connection == out_poleSides[ 0 ] ? 1 : 0;
					return connection->GetNumFreeConnections() > NumTaken
						&& KRWireEnds::TakeSameKindOfWire( *connection, *pole.mSnapWire->GetConnection( End ) );
				} );
			if( !Found )
			{
				return false;
			}
			out_poleSides[ End ] = *Found;
		}
		return true;
	}

	/** Builds the pole. In a split, the new wires are then built between it and the far ends, and the old wire is dismantled. */
	static AActor* Construct( TPole& pole, TArray<AActor*>& out_children, FNetConstructionID constructionID )
	{
		AKRBuildablePowerPole* const Built = CastChecked<AKRBuildablePowerPole>( pole.ConstructBuildable( constructionID ) );

		UKRCircuitConnectionComponent* PoleSides[ 2 ];
		if( pole.mWireSplitStep == EWireSplitStep::Ready && DoWiresReplaceSnapWire( pole ) && AssignPoleSides( pole, *Built, PoleSides ) )
		{
			ForEachWire( pole, [ &PoleSides ]( AKRWireHologram& wire, int32 end ) { wire.SetConnection( 1, PoleSides[ end ] ); } );
			pole.ConstructChildren( out_children, constructionID );
			pole.GetOwningBuildState()->DismantleReplacedBuilding( *pole.mSnapWire );
		}
		return Built;
	}
};
