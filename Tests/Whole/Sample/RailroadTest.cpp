#include "Algo/AllOf.h"
#include "Buildables/KRDismantleInterface.h"
#include "PlatformRow.h"
#include "PowerGrid.h"
#include "Railroad/KRTrainPlatformConnection.h"
#include "SampleFactoryFixture.h"

namespace
{
	/** Plays with the railroad of the sample factory: cuts its power, dismantles its stations and changes its time tables. */
	class SampleRailroad : public FSampleFactoryFixture
	{
	protected:
		/** A station with its platform, as it stands or as it will be built again. */
		struct FSite
		{
			FPlatformRow Row;
			FVector End, Direction;
			FText Name;
			bool bLoads;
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
			Tick();
			for (AKRBuildableRailroadStation* const Station : TActorRange<AKRBuildableRailroadStation>(World->Get()))
			{
				FSite& Site = Sites.AddDefaulted_GetRef();
				Site.Row.Station = Station;
				Site.Row.Platforms.Add(Station->GetStationOutputConnection()->GetConnectedTo()->GetPlatformOwner());
				Site.End = Station->GetRailroadTrack()->GetConnection(1)->GetComponentLocation();
				Site.Direction = Station->GetActorForwardVector();
				Site.Name = Station->GetStationIdentifier()->GetStationName();
				Site.bLoads = Site.Row.GetCargo()->GetIsInLoadMode();
			}
			const FVector Origin = TActorIterator<ASampleFactory>(World->Get())->GetActorLocation();
			Mast = FindBuildableAt(*World, Origin + FVector(42500, -7000, 0));
			ASSERT_TRUE(Mast && Sites.Num() == 4);
		}

		/** The far mast feeds the rails through the station at the far tin mine. */
		FSite& GetFedSite()
		{
			return *Sites.FindByPredicate([](const FSite& Site) { return Site.Name.ToString() == TEXT("Far Tin"); });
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
			Site.Row.Station->GetStationIdentifier()->SetStationName(Site.Name);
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
				Wire(Mast, GetFedSite().Row.Station);
			}
			for (AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
			{
				if (!Train->HasTimeTable())
				{
					ChangeTimeTable(*Train);
				}
			}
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
			switch (Random.RandRange(0, 9))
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
				Sightings.FindOrAdd(&Train).bIsCancelled |= Train.IsDocked();
				Train.CancelDockingSequence();
				break;
			case 4:
				if (Site.Row.Station && !Site.Row.GetCargo()->GetDockedActor())
				{
					Site.Row.GetCargo()->CancelDockingSequence(); // The window of an idle platform has the same button.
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

		void Check(AKRTrain& Train, FSighting& Seen)
		{
			const AKRLocomotive* const Engine = Train.GetMultipleUnitMaster();
			const FTrainAtcData& Atc = Train.GetAtcData();
			ASSERT_FALSE(Train.IsDerailed() || Train.HasPendingCollision());
			ASSERT_GT(Engine ? Engine->GetLocomotiveMovementComponent()->GetRelativeForwardSpeed() : 0.f, -3.f) << "It rolls backwards.";

			const UKRRailroadTrackConnectionComponent* const Ahead = GetLocomotive(&Train)->GetTrackPosition().GetForwardConnection();
			ASSERT_FALSE(Ahead != Seen.Ahead && Seen.bIsClosed) << "It has passed a closed signal.";
			Seen.Ahead = Ahead;
			Seen.bIsClosed = Ahead && Ahead->GetFacingSignal() && Ahead->GetFacingSignal()->GetAspect() == ERailroadSignalAspect::RSA_Stop;

			const bool bHasReason = Train.IsDocked() || Train.GetSelfDrivingError() != ESelfDrivingLocomotiveError::SDLE_NoError
				|| Atc.NextRestrictiveSignal.Aspect == ERailroadSignalAspect::RSA_Stop;
			Seen.SecondsOfRest = bHasReason || FMath::Abs(GetVelocity(&Train)) > 1.f ? 0.0 : Seen.SecondsOfRest + Step;
			ASSERT_LT(Seen.SecondsOfRest, 5.0) << "It stands for no reason.";
			CheckVisit(Train, Seen);
		}

		void CheckVisit(const AKRTrain& Train, FSighting& Seen)
		{
			const UKRInventoryComponent* const Freight = CastChecked<AKRFreightWagon>(GetVehicle(&Train, 1))->GetFreightInventory();
			if (Train.IsDocked() && !Seen.bWasDocked)
			{
				const FSite* const Site = Sites.FindByPredicate(
					[&](const FSite& Each) { return Each.Row.Station && Each.Row.GetCargo()->GetDockedActor() == GetVehicle(&Train, 1); });
				ASSERT_TRUE(Site);
				Seen.Cargo = Site->bLoads && !Site->Row.GetCargo()->GetInventory()->IsEmpty() ? Site->Row.GetCargo()->GetInventory() : nullptr;
				++Seen.NumVisits;
			}
			else if (!Train.IsDocked() && Seen.bWasDocked)
			{
				ASSERT_TRUE(!Seen.Cargo || Seen.bIsCancelled || !Freight->IsEmpty()) << "It has left empty.";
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
					Check(*Train, Sightings.FindOrAdd(Train));
				}
			}
		}

		FTestWorld* World = nullptr;
		AActor* Mast = nullptr;
		TArray<FSite> Sites;
		TMap<const AKRTrain*, FSighting> Sightings;
		double Played = 0.0;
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
	for (const auto& [Train, Seen] : Sightings)
	{
		EXPECT_GT(Seen.NumVisits, Duration / 200.0) << TCHAR_TO_UTF8(*Train->GetTrainName().ToString());
	}
}
