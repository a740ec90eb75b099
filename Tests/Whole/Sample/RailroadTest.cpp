#include "Buildables/KRDismantleInterface.h"
#include "PlatformRow.h"
#include "PowerGrid.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "SampleTraffic.h"

namespace
{
	/** Plays with the railroad of the sample factory: cuts its power, dismantles its stations and wagons, and changes its time tables. */
	class SampleRailroad : public SampleTraffic
	{
	protected:
		/** A station with its platform, as it stands or as it will be built again. */
		struct FSite
		{
			FPlatformRow Row;
			FVector End, Direction;
			FString Name;
			bool bLoads;
			/** Whether the far mast feeds the rails through this station. */
			bool bIsFed;
		};

		/** What was seen of a train. */
		struct FSighting
		{
			/** The end of the engine's track, and whether the signal there has shown stop. */
			const UKRRailroadTrackConnectionComponent* Ahead = nullptr;
			bool bIsClosed = false;
			double SecondsOfRest = 0.0;
			int32 NumVisits = 0;
			bool bWasDocked = false;
			bool bIsCancelled = false;
			/** The storage that had cargo for the train when it docked. */
			const UKRInventoryComponent* Cargo = nullptr;
		};

		static constexpr float Step = 0.1f;

		void OpenRailroad()
		{
			World = &OpenFactory();
			Ledger.Open(*World);
			for (AKRBuildableRailroadStation* const Station : TActorRange<AKRBuildableRailroadStation>(World->Get()))
			{
				FSite& Site = Sites.AddDefaulted_GetRef();
				Site.Row.Station = Station;
				Site.Row.Platforms.Add(Station->GetStationOutputConnection()->GetConnectedTo()->GetPlatformOwner());
				Site.Row.Places = { Station->GetActorLocation(), Site.Row.Platforms[0]->GetActorLocation() };
				Site.End = Station->GetRailroadTrack()->GetConnection(1)->GetComponentLocation();
				Site.Direction = Station->GetActorForwardVector();
				Site.Name = Station->GetStationIdentifier()->GetStationName().ToString();
				Site.bLoads = Site.Row.GetCargo()->GetIsInLoadMode();
				Site.bIsFed = Site.Name == TEXT("Far Tin");
			}
			ASSERT_TRUE(FindMast() && Sites.Num() == 4);
		}

		AKRBuildable* FindMast() const { return FindBuildableAt(*World, GetSite() + FVector(42500, -7000, 0)); }
		FSite& GetFedSite()
		{
			return *Sites.FindByPredicate([](const FSite& Site) { return Site.bIsFed; });
		}

		void CutPower()
		{
			const AActor* const Station = GetFedSite().Row.Station;
			for (AKRBuildableWire* const Line :
				Station ? TArray<TObjectPtr<AKRBuildableWire>>(GetSocket(Station)->GetWires()) : TArray<TObjectPtr<AKRBuildableWire>>())
			{
				Line->Destroy();
			}
		}

		void Dismantle(FSite& Site)
		{
			TArray<AKRBuildable*> Buildings(Site.Row.Platforms);
			Buildings.Add(Site.Row.Station);
			if (!Algo::AllOf(Buildings, [](const AKRBuildable* Building) { return IKRDismantleInterface::Execute_CanDismantle(Building); }))
			{
				return;
			}
			for (AKRBuildable* const Building : Buildings)
			{
				TArray<AActor*> Children;
				IKRDismantleInterface::Execute_GetChildDismantleActors(Building, Children);
				Children.Add(Building);
				for (AActor* const Actor : Children)
				{
					IKRDismantleInterface::Execute_Dismantle(Actor);
				}
			}
			Site.Row = FPlatformRow();
		}

		void Rebuild(FSite& Site)
		{
			Site.Row = PlaceRow(*World, Site.End, Site.Direction, TEXT("SQ"));
			Site.Row.Station->GetStationIdentifier()->SetStationName(FText::FromString(Site.Name));
			Site.Row.GetCargo()->SetIsInLoadMode(Site.bLoads);
		}

		/** Gives the railroad back what it needs to run. */
		void Repair()
		{
			for (FSite& Site : Sites)
			{
				if (!Site.Row.Station)
				{
					Rebuild(Site);
				}
			}
			if (GetSocket(GetFedSite().Row.Station)->GetWires().IsEmpty())
			{
				Wire(FindMast(), GetFedSite().Row.Station);
			}
			for (AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
			{
				while (Train->GetTimeTable()->GetNumStops() < 2)
				{
					ChangeTimeTable(*Train); // A train with a single stop stays there, in the way of the other one.
				}
				if (!GetWagon(*Train))
				{
					AddWagon(*Train);
				}
				Train->SetSelfDrivingEnabled(true);
			}
		}

		static AKRFreightWagon* GetWagon(const AKRTrain& Train)
		{
			return Train.GetConsist().Vehicles.Num() > 1 ? CastChecked<AKRFreightWagon>(GetVehicle(&Train, 1)) : nullptr;
		}

		/** Couples a wagon to the engine if there is room for it. */
		void AddWagon(const AKRTrain& Train)
		{
			AKRLocomotive* const Engine = GetLocomotive(&Train);
			FRailroadTrackPosition Place = Engine->GetTrackPosition();
			float Moved = 0.f;
			ASSERT_TRUE(AKRRailroadSubsystem::MoveTrackPosition(Place, -Engine->GetLength(), Moved, 0.f));
			FVector Location, Direction;
			Place.GetWorldLocationAndDirection(Location, Direction);
			for (const AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>(World->Get()))
			{
				if (Vehicle != Engine && FVector::Dist(Vehicle->GetActorLocation(), Location) < 2.0 * Vehicle->GetLength())
				{
					return;
				}
			}
			PlaceRailroadVehicle(Place, TEXT("Railroad/Vehicle_Hopper"), Engine);
		}

		/** Lays a track across the line, or takes it away again. Either changes the signal blocks there. */
		void ChangeCrossing()
		{
			const FVector Middle = GetSite() + FVector(48000, 0, 0);
			if (AKRBuildable* const Track = FindBuildableAt(*World, Middle - FVector(1000, 0, 0)))
			{
				IKRDismantleInterface::Execute_Dismantle(Track);
				return;
			}
			LayTrack(*World, Middle - FVector(1000, 0, 0), Middle + FVector(1000, 0, 0));
		}

		/** Looks for everything in the world that was opened from the save. */
		void RestartRailroad()
		{
			SaveAndRestart();
			for (FSite& Site : Sites)
			{
				if (Site.Row.Station)
				{
					Site.Row = Site.Row.FindIn(*World);
				}
			}
			for (auto& [Name, Seen] : Sightings)
			{
				Seen = { .NumVisits = Seen.NumVisits };
			}
			Tick(Step);
		}

		void ChangeTimeTable(AKRTrain& Train)
		{
			TArray<FTimeTableStop> Stops;
			for (const FSite& Site : Sites)
			{
				if (Site.Row.Station && Random.RandRange(0, 2) != 0)
				{
					Stops.AddDefaulted_GetRef().Station = Site.Row.Station->GetStationIdentifier();
				}
			}
			Train.GetTimeTable()->SetStops(Stops);
			Train.GetTimeTable()->SetCurrentStop(Random.RandRange(0, FMath::Max(Stops.Num() - 1, 0)));
		}

		void Interfere()
		{
			FSite& Site = Sites[Random.RandRange(0, Sites.Num() - 1)];
			TArray<AKRTrain*> Trains;
			AKRRailroadSubsystem::Get(World->Get())->GetAllTrains(Trains);
			AKRTrain& Train = *Trains[Random.RandRange(0, Trains.Num() - 1)];
			switch (Random.RandRange(0, 15))
			{
			case 0: CutPower(); break;
			case 1: ChangeTimeTable(Train); break;
			case 2:
				if (Site.Row.Station)
				{
					Dismantle(Site);
				}
				break;
			case 3:
				Sightings.FindOrAdd(Train.GetTrainName().ToString()).bIsCancelled |= Train.IsDocked();
				Train.CancelDockingSequence();
				break;
			case 4:
				if (Site.Row.Station && !Site.Row.GetCargo()->GetDockedActor())
				{
					Site.Row.GetCargo()->CancelDockingSequence(); // The window of an idle platform has the same button.
				}
				break;
			case 5:
				Site.Name = FString::Printf(TEXT("Station %i"), Random.RandRange(1, 3));
				if (Site.Row.Station)
				{
					Site.Row.Station->GetStationIdentifier()->SetStationName(FText::FromString(Site.Name));
				}
				break;
			case 6:
				if (GetWagon(Train) && IKRDismantleInterface::Execute_CanDismantle(GetWagon(Train)))
				{
					IKRDismantleInterface::Execute_Dismantle(GetWagon(Train));
				}
				break;
			case 7: ChangeCrossing(); break;
			case 8: RestartRailroad(); break;
			case 9: LetVisitorAct(); break;
			case 10:
				if (FMath::Abs(GetVelocity(&Train)) < 1.f)
				{
					Train.SetSelfDrivingEnabled(false);
				}
				break;
			default: Repair();
			}
		}

		/** Puts cargo where a rebuilt platform has no belt, so that each visit has something to show. */
		void FillPlatforms()
		{
			for (const FSite& Site : Sites)
			{
				if (Site.Row.Station && Site.bLoads && Site.Row.GetCargo()->GetInventory()->IsEmpty())
				{
					Site.Row.GetCargo()->GetInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Items/Desc_TinOre"))));
				}
			}
		}

		static bool HasReasonToRest(const AKRTrain& Train)
		{
			return !Train.IsSelfDrivingEnabled() || Train.IsDocked() || Train.GetSelfDrivingError() != ESelfDrivingLocomotiveError::SDLE_NoError
				|| Train.GetAtcData().NextRestrictiveSignal.Aspect == ERailroadSignalAspect::RSA_Stop;
		}

		/** Returns whether a train has come up to another one that rests. The tail of that one may reach back into a block that is free. */
		bool IsHeldUpByAnother(const AKRTrain& Train) const
		{
			const AKRLocomotive& Engine = *GetLocomotive(&Train);
			const auto IsInFront = [&](const AKRRailroadVehicle* Vehicle)
			{
				const FVector Way = Vehicle->GetActorLocation() - Engine.GetActorLocation();
				return (Way | Engine.GetActorForwardVector()) > 0.0 && Way.Size() < 1.2 * Engine.GetLength();
			};
			return Algo::AnyOf(TActorRange<AKRTrain>(World->Get()),
				[&](const AKRTrain* Other) { return Other != &Train && HasReasonToRest(*Other) && Algo::AnyOf(Other->GetConsist().Vehicles, IsInFront); });
		}

		void Check(AKRTrain& Train, FSighting& Seen)
		{
			const AKRLocomotive* const Engine = Train.GetMultipleUnitMaster();
			ASSERT_FALSE(Train.IsDerailed() || Train.HasPendingCollision());
			ASSERT_GT(Engine ? Engine->GetLocomotiveMovementComponent()->GetRelativeForwardSpeed() : 0.f, -3.f) << "It rolls backwards.";

			const UKRRailroadTrackConnectionComponent* const Ahead = GetLocomotive(&Train)->GetTrackPosition().GetForwardConnection();
			ASSERT_FALSE(Ahead != Seen.Ahead && Seen.bIsClosed) << "It has passed a closed signal.";
			Seen.Ahead = Ahead;
			Seen.bIsClosed = Ahead && Ahead->GetFacingSignal() && Ahead->GetFacingSignal()->GetAspect() == ERailroadSignalAspect::RSA_Stop;

			const bool bMayRest = FMath::Abs(GetVelocity(&Train)) > 1.f || HasReasonToRest(Train) || IsHeldUpByAnother(Train);
			Seen.SecondsOfRest = bMayRest ? 0.0 : Seen.SecondsOfRest + Step;
			ASSERT_LT(Seen.SecondsOfRest, 5.0) << "It stands for no reason.";
			CheckVisit(Train, Seen);
		}

		void CheckVisit(const AKRTrain& Train, FSighting& Seen)
		{
			const AKRFreightWagon* const Wagon = GetWagon(Train);
			if (Train.IsDocked() && !Seen.bWasDocked && Wagon)
			{
				const FSite* const Site = Sites.FindByPredicate(
					[&](const FSite& Each) { return Each.Row.Station && Each.Row.GetCargo()->GetDockedActor() == Wagon; });
				ASSERT_TRUE(Site);
				Seen.Cargo = Site->bLoads && !Site->Row.GetCargo()->GetInventory()->IsEmpty() ? Site->Row.GetCargo()->GetInventory() : nullptr;
				++Seen.NumVisits;
			}
			else if (!Train.IsDocked() && Seen.bWasDocked)
			{
				ASSERT_TRUE(!Seen.Cargo || Seen.bIsCancelled || !Wagon->GetFreightInventory()->IsEmpty()) << "It has left empty.";
				Seen.bIsCancelled = false;
			}
			Seen.bWasDocked = Train.IsDocked();
		}

		void Watch(double Seconds)
		{
			for (double Left = Seconds; Left > 0.0 && !HasFatalFailure(); Left -= Step)
			{
				FillPlatforms();
				Tick(Step);
				Played += Step;
				for (AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
				{
					SCOPED_TRACE(testing::Message() << TCHAR_TO_UTF8(*Train->GetTrainName().ToString()) << " after " << Played << " s");
					Check(*Train, Sightings.FindOrAdd(Train->GetTrainName().ToString()));
				}
			}
		}

		TArray<FSite> Sites;
		/** By the name of the train. */
		TMap<FString, FSighting> Sightings;
	};
}

TEST_F(SampleRailroad, NoTrainRunsAwayOrStandsForNoReasonWhateverThePlayersDo)
{
	// With a seed, the test plays a whole hour.
	const double Duration = Seed == 0 ? 600.0 : 3600.0;
	OpenRailroad();
	while (Played < Duration && !HasFatalFailure())
	{
		Watch(Random.RandRange(1, 40));
		Interfere();
	}
	for (const auto& [Name, Seen] : Sightings)
	{
		EXPECT_GT(Seen.NumVisits, Duration / 200.0) << TCHAR_TO_UTF8(*Name);
	}
}
