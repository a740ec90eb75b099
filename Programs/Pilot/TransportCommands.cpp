/*
 * Carries out the typed commands for trucks, trains, stations, portals, drone ports and signs.
 * MakeTransportCommands ties each pattern to a handler. Most handlers check what this machine can
 * tell, send a request to the server, and add a step to the pilot that waits until the new state
 * shows here; Ask joins the request and the wait. Driving to a place works by keys instead, which
 * steps hold and release frame by frame. Each step looks up anew what the player drives or has
 * open, since that can change or vanish between two frames.
 */
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Character/KRCharacterPlayer.h"
#include "Drones/KRDroneStationInfo.h"
#include "EngineUtils.h"
#include "PlayerReports.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Resources/KRItemDescriptor.h"
#include "Signs/KRSignData.h"
#include "TransportCalls.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "Windows.h"

namespace
{
	const TCHAR* const NothingAtHand = TEXT("The player neither drives such a vehicle nor has such a thing open.");

	/** Returns the vehicle that the player drives or the thing that he has open if it is of this class, or null. */
	template<class T> T* FindAtHand(const FPilot& Pilot)
	{
		// By way of AActor the same cast also serves classes that are no vehicles, such as
		// portals. It then gives null, and the open window decides.
		if (T* const Driven = Cast<T>(static_cast<AActor*>(Pilot.GetCharacter().GetDrivenVehicle())))
		{
			return Driven;
		}
		return FindOpen<T>(Pilot);
	}

	// A train is reached through one of its vehicles, whether he drives that or has it open. The
	// result can be null although there is a vehicle, so callers test the train itself.
	AKRTrain* FindTrainAtHand(const FPilot& Pilot)
	{
		const AKRRailroadVehicle* const Vehicle = FindAtHand<AKRRailroadVehicle>(Pilot);
		return Vehicle ? Vehicle->GetTrain() : nullptr;
	}

	/** Makes a call, and adds a step that waits until its effect shows on this machine. */
	FObstacle Ask(FPilot& Pilot, TFunctionRef<void(UTransportCalls&)> Call, TFunction<bool()> HasEffect)
	{
		// Call runs at once, so it may refer to the caller's locals. HasEffect is stored and runs
		// in later frames, when those locals are gone, so it must own what it captures, apart from
		// the pilot.
		UTransportCalls* const Calls = Pilot.GetController().GetRemoteCallObjectOfClass<UTransportCalls>();
		if (!Calls)
		{
			return NoCalls;
		}
		Call(*Calls);
		// The step has the default patience of 10 seconds. If the wanted state was there before
		// the call, the step is done at its first try.
		Pilot.Then([HasEffect = MoveTemp(HasEffect)] { return Unless(HasEffect(), NoAnswer); });
		return {};
	}

	// --- Names ---

	FString GetName(const AKRBuildablePortalBase& Portal) { return Portal.GetPortalName().ToString(); }
	// FindNamed picks one of these overloads by the type of the actor, so a class needs one here
	// before it can be searched by name.
	FString GetName(const AKRDroneStationInfo& Port) { return IKRBuildingTagInterface::Execute_GetBuildingTag(&Port); }
	FString GetName(const AKRTrainStationIdentifier& Station) { return Station.GetStationName().ToString(); }

	/** Returns the thing to which the players have given this name, wherever it is, or null. */
	template<class T> T* FindNamed(const FPilot& Pilot, const FString& Name)
	{
		// Searches the actors that exist on this machine, at any distance. The comparison ignores
		// case, and if two things bear the same name, the first one met is taken.
		for (TActorIterator<T> It(&Pilot.GetWorld()); It; ++It)
		{
			if (GetName(**It) == Name)
			{
				return *It;
			}
		}
		return nullptr;
	}

	/** Returns the name of the thing at hand. It is empty for a thing that cannot have one. */
	FString GetNameAtHand(const FPilot& Pilot)
	{
		// SetName waits until the new name shows up here. The order of these tests must therefore
		// lead to the same thing that the server names.
		if (const AKRTrain* const Train = FindTrainAtHand(Pilot))
		{
			return Train->GetTrainName().ToString();
		}
		if (const AKRBuildablePortalBase* const Portal = FindAtHand<AKRBuildablePortalBase>(Pilot))
		{
			return GetName(*Portal);
		}
		// The name belongs to the station's info and not to the building. Without an info the
		// search goes on, and ends in an empty name.
		if (const AKRBuildableDockingStation* const Station = FindAtHand<AKRBuildableDockingStation>(Pilot); Station && Station->GetInfo())
		{
			return IKRBuildingTagInterface::Execute_GetBuildingTag(Station->GetInfo());
		}
		if (const AKRBuildableDroneStation* const Port = FindAtHand<AKRBuildableDroneStation>(Pilot); Port && Port->GetInfo())
		{
			return GetName(*Port->GetInfo());
		}
		if (const AKRBuildableCircuitSwitch* const Switch = FindAtHand<AKRBuildableCircuitSwitch>(Pilot))
		{
			return IKRBuildingTagInterface::Execute_GetBuildingTag(Switch);
		}
		const AKRBuildableRailroadStation* const Station = FindAtHand<AKRBuildableRailroadStation>(Pilot);
		return Station && Station->GetStationIdentifier() ? GetName(*Station->GetStationIdentifier()) : FString();
	}

	FObstacle SetName(FPilot& Pilot, const FArguments& Arguments)
	{
		// If nothing at hand can have a name, GetNameAtHand stays empty and never equals the typed
		// name, so the line fails with NoAnswer once the patience is used up.
		return Ask(
			Pilot, [&](UTransportCalls& Calls) { Calls.Server_SetName(Arguments.Text); },
			[&Pilot, Name = Arguments.Text] { return GetNameAtHand(Pilot) == Name; });
	}

	// --- Stations ---

	template<bool bLoads> FObstacle SetLoadMode(FPilot& Pilot, const FArguments&)
	{
		return Ask(
			Pilot, [](UTransportCalls& Calls) { Calls.Server_SetLoadMode(bLoads); },
			[&Pilot]
			{
				// Either kind of building can be open, so both are looked up, and the truck
				// station decides if it is there. With neither of them the result is false, and
				// the step goes on waiting.
				const AKRBuildableDockingStation* const Station = FindAtHand<AKRBuildableDockingStation>(Pilot);
				const AKRBuildableTrainPlatformCargo* const Platform = FindAtHand<AKRBuildableTrainPlatformCargo>(Pilot);
				return Station ? Station->GetIsInLoadMode() == bLoads : Platform && Platform->GetIsInLoadMode() == bLoads;
			});
	}

	/** Returns why the train does not obey the player's keys, or no obstacle. */
	FObstacle CheckDriver(const FPilot& Pilot, const AKRTrain& Train)
	{
		// Disabled input has several causes. The two that the train can name are asked for first,
		// and the last text stands for what remains.
		if (Train.IsInputDisabled())
		{
			return Train.IsDerailed() ? TEXT("The train has derailed.")
				: Train.IsDocked()    ? TEXT("The train is docked.")
									  : TEXT("The train drives and docks by itself.");
		}
		const AActor* const Driven = Pilot.GetCharacter().GetDrivenVehicle();
		// Sitting in some engine of the train is not enough: it has to be the one that leads. The
		// test for null matters, because a train without a leading engine would otherwise match a
		// player who drives nothing.
		return Unless(Driven && Driven == Train.GetMultipleUnitMaster(), TEXT("The player has to drive the train for that."));
	}

	FObstacle Dock(FPilot& Pilot, const FArguments&)
	{
		if (const AKRTrain* const Train = FindTrainAtHand(Pilot))
		{
			if (const FObstacle Obstacle = CheckDriver(Pilot, *Train); !Obstacle.IsEmpty())
			{
				return Obstacle;
			}
			// Being ready is both the condition for the call and the sign of its effect: as soon
			// as the train is in another state than this one, the request has been taken.
			if (Train->GetDockingState() != ETrainDockingState::TDS_ReadyToDock)
			{
				return TEXT("The engine does not stand at a free station, with its middle eight metres before the end of the track there.");
			}
			return Ask(
				Pilot, [](UTransportCalls& Calls) { Calls.Server_Dock(); },
				[&Pilot] { return FindTrainAtHand(Pilot) && FindTrainAtHand(Pilot)->GetDockingState() != ETrainDockingState::TDS_ReadyToDock; });
		}
		// For a truck, NoDocking before the call means that there is nothing to dock at. After the
		// call the step waits for the same value, since the offer is gone once it has been used.
		const AKRWheeledVehicle* const Truck = FindAtHand<AKRWheeledVehicle>(Pilot);
		if (!Truck || Truck->GetManualDockingState() == EManualDockingState::MDS_NoDocking)
		{
			return Truck ? TEXT("The truck does not stand at a free station.") : NothingAtHand;
		}
		return Ask(
			Pilot, [](UTransportCalls& Calls) { Calls.Server_Dock(); },
			[&Pilot]
			{
				const AKRWheeledVehicle* const Docked = FindAtHand<AKRWheeledVehicle>(Pilot);
				return Docked && Docked->GetManualDockingState() == EManualDockingState::MDS_NoDocking;
			});
	}

	FObstacle CancelDocking(FPilot& Pilot, const FArguments&)
	{
		return Ask(
			Pilot, [](UTransportCalls& Calls) { Calls.Server_CancelDocking(); },
			[&Pilot]
			{
				const AKRTrain* const Train = FindTrainAtHand(Pilot);
				const AKRBuildableTrainPlatform* const Platform = FindAtHand<AKRBuildableTrainPlatform>(Pilot);
				// A train has obeyed when it is no longer docked or when the request is noted, as
				// it may take a while to leave. For an open platform there is no such sign to
				// compare, so finding it open is enough.
				return Train ? !Train->IsDocked() || Train->IsDockingCancelRequested() : Platform != nullptr;
			});
	}

	// --- Portals and drone ports ---

	FObstacle Link(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRBuildablePortalBase* const Portal = FindAtHand<AKRBuildablePortalBase>(Pilot);
		AKRBuildablePortalBase* const Other = FindNamed<AKRBuildablePortalBase>(Pilot, Arguments.Text);
		if (!Portal || !Other)
		{
			return Portal ? TEXT("No portal has this name.") : NothingAtHand;
		}
		// Asked before the call, so that the player learns the reason at once and not just that no
		// answer came.
		switch (Portal->CanLinkToPortal(Other))
		{
		case EKRPortalLinkCandidateState::Available: break;
		case EKRPortalLinkCandidateState::HasNoPower: return TEXT("The other portal has no power.");
		case EKRPortalLinkCandidateState::AlreadyLinked: return TEXT("The other portal is linked already.");
		default: return TEXT("These two portals do not fit.");
		}
		// The call may take the plain pointer, as it runs in this frame. The wait holds a weak
		// one, because the other portal can be dismantled meanwhile. Get() then returns null, and
		// the test of GetLinkedPortal() keeps two nulls from counting as a link.
		return Ask(
			Pilot, [Other](UTransportCalls& Calls) { Calls.Server_LinkPortal(Other); },
			[&Pilot, Other = TWeakObjectPtr<AKRBuildablePortalBase>(Other)]
			{
				const AKRBuildablePortalBase* const Linked = FindAtHand<AKRBuildablePortalBase>(Pilot);
				return Linked && Linked->GetLinkedPortal() && Linked->GetLinkedPortal() == Other.Get();
			});
	}

	FObstacle Unlink(FPilot& Pilot, const FArguments&)
	{
		// Null as the partner asks for the link to be removed. A portal that has no link satisfies
		// the wait at its first try.
		return Ask(
			Pilot, [](UTransportCalls& Calls) { Calls.Server_LinkPortal(nullptr); },
			[&Pilot]
			{
				const AKRBuildablePortalBase* const Portal = FindAtHand<AKRBuildablePortalBase>(Pilot);
				return Portal && !Portal->GetLinkedPortal();
			});
	}

	const AKRDroneStationInfo* FindDronePortAtHand(const FPilot& Pilot)
	{
		const AKRBuildableDroneStation* const Port = FindAtHand<AKRBuildableDroneStation>(Pilot);
		return Port ? Port->GetInfo() : nullptr;
	}

	// Null for Other stands for no partner. Open is tested first, so null can never be mistaken
	// for the open port itself.
	FObstacle PairWith(FPilot& Pilot, AKRDroneStationInfo* Other)
	{
		const AKRDroneStationInfo* const Open = FindDronePortAtHand(Pilot);
		if (!Open)
		{
			return NothingAtHand;
		}
		if (Open == Other)
		{
			return TEXT("This is the open port itself.");
		}
		return Ask(
			Pilot, [Other](UTransportCalls& Calls) { Calls.Server_PairPort(Other); },
			[&Pilot, Other = TWeakObjectPtr<AKRDroneStationInfo>(Other)]
			{
				const AKRDroneStationInfo* const Port = FindDronePortAtHand(Pilot);
				// For Unpair both sides are null once the pairing is gone, so the same comparison
				// serves both commands.
				return Port && Port->GetPairedStation() == Other.Get();
			});
	}

	FObstacle Pair(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRDroneStationInfo* const Other = FindNamed<AKRDroneStationInfo>(Pilot, Arguments.Text);
		return Other ? PairWith(Pilot, Other) : TEXT("No drone port has this name.");
	}

	FObstacle Unpair(FPilot& Pilot, const FArguments&) { return PairWith(Pilot, nullptr); }

	// --- Trains ---

	TArray<FTimeTableStop> GetStops(const FPilot& Pilot)
	{
		// Returns a copy, which callers can change without touching the train. No train, no time
		// table and an empty one look alike here: a command that names a stop then answers
		// NoSuchStop.
		const AKRTrain* const Train = FindTrainAtHand(Pilot);
		TArray<FTimeTableStop> Stops;
		if (Train && Train->GetTimeTable())
		{
			Train->GetTimeTable()->GetStops(Stops);
		}
		return Stops;
	}

	FObstacle AddStop(FPilot& Pilot, const FArguments& Arguments)
	{
		FTimeTableStop Stop;
		Stop.Station = FindNamed<AKRTrainStationIdentifier>(Pilot, Arguments.Text);
		if (!Stop.Station)
		{
			return TEXT("No train station has this name.");
		}
		// The number of stops is also the index behind the last one, so the new stop is appended.
		// With 3 stops it gets index 3, and the wait ends when there are more than 3.
		const int32 NumStops = GetStops(Pilot).Num();
		return Ask(
			Pilot, [&](UTransportCalls& Calls) { Calls.Server_AddStop(NumStops, Stop); }, [&Pilot, NumStops] { return GetStops(Pilot).Num() > NumStops; });
	}

	const TCHAR* const NoSuchStop = TEXT("The time table has no such stop.");

	/** Returns the index of the stop that a player calls by its number, which starts with 1. */
	int32 GetStopIndex(const FArguments& Arguments) { return Arguments.GetCount() - 1; }

	FObstacle RemoveStop(FPilot& Pilot, const FArguments& Arguments)
	{
		// The number is taken before the call, since the wait compares with it. "remove stop 2"
		// out of 3 sends index 1 and waits until fewer than 3 are left.
		const int32 NumStops = GetStops(Pilot).Num();
		if (!GetStops(Pilot).IsValidIndex(GetStopIndex(Arguments)))
		{
			return NoSuchStop;
		}
		return Ask(
			Pilot, [&](UTransportCalls& Calls) { Calls.Server_RemoveStop(GetStopIndex(Arguments)); },
			[&Pilot, NumStops] { return GetStops(Pilot).Num() < NumStops; });
	}

	FObstacle GoToStop(FPilot& Pilot, const FArguments& Arguments)
	{
		if (!GetStops(Pilot).IsValidIndex(GetStopIndex(Arguments)))
		{
			return NoSuchStop;
		}
		// The index is copied for the wait, while the call reads the arguments directly. "go to
		// stop 1" waits for the current stop 0.
		return Ask(
			Pilot, [&](UTransportCalls& Calls) { Calls.Server_SetCurrentStop(GetStopIndex(Arguments)); },
			[&Pilot, Index = GetStopIndex(Arguments)]
			{
				const AKRTrain* const Train = FindTrainAtHand(Pilot);
				return Train && Train->HasTimeTable() && Train->GetTimeTable()->GetCurrentStop() == Index;
			});
	}

	/** Changes the rules of a stop, and waits until they have come back from the server. */
	FObstacle ChangeRules(FPilot& Pilot, int32 Index, TFunction<bool(FTrainDockingRuleSet&)> Change)
	{
		// Change applies the new rules and returns whether that altered anything. It runs once
		// here, on a copy that is then sent, and afterwards in each frame on a fresh copy of what
		// this machine knows. When it alters nothing any more, the rules have arrived. So it must
		// give the same result however often it runs, and must report every field that it sets.
		TArray<FTimeTableStop> Stops = GetStops(Pilot);
		if (!Stops.IsValidIndex(Index))
		{
			return NoSuchStop;
		}
		// Refers into Stops, which lives until the call has been made. The rules are sent as a
		// whole, so whatever Change leaves alone goes back as it was.
		FTrainDockingRuleSet& Rules = Stops[Index].DockingRuleSet;
		Change(Rules);
		return Ask(
			Pilot, [&](UTransportCalls& Calls) { Calls.Server_SetStopRules(Index, Rules); },
			[&Pilot, Index, Change = MoveTemp(Change)]
			{
				TArray<FTimeTableStop> NewStops = GetStops(Pilot);
				return NewStops.IsValidIndex(Index) && !Change(NewStops[Index].DockingRuleSet);
			});
	}

	FObstacle SetDuration(FPilot& Pilot, const FArguments& Arguments)
	{
		return ChangeRules(Pilot, GetStopIndex(Arguments),
			[Seconds = float(Arguments.Numbers[1])](FTrainDockingRuleSet& Rules)
			{
				// Both fields must be set even if the first already differs, so its result is kept
				// in a variable and not joined to the second exchange directly, where || could
				// skip it. For "stop 2 for 30", rules with another definition or duration give
				// true. The same rules with LoadUnloadOnce and 30 give false, which ends the wait.
				const bool bWaitedForCargo = std::exchange(Rules.DockingDefinition, ETrainDockingDefinition::TDD_LoadUnloadOnce)
					!= ETrainDockingDefinition::TDD_LoadUnloadOnce;
				return std::exchange(Rules.DockForDuration, Seconds) != Seconds || bWaitedForCargo;
			});
	}

	FObstacle WaitForCargo(FPilot& Pilot, const FArguments& Arguments)
	{
		return ChangeRules(Pilot, GetStopIndex(Arguments),
			[](FTrainDockingRuleSet& Rules)
			{
				// Kept in a variable for the same reason as in SetDuration: the flag and the
				// definition must both be written in each run.
				const bool bLeftEarly = !std::exchange(Rules.IsDurationAndRule, true);
				return std::exchange(Rules.DockingDefinition, ETrainDockingDefinition::TDD_FullyLoadUnload) != ETrainDockingDefinition::TDD_FullyLoadUnload
					|| bLeftEarly;
			});
	}

	template<TArray<TSubclassOf<UKRItemDescriptor>> FTrainDockingRuleSet::* Filter> FObstacle AddToFilter(FPilot& Pilot, const FArguments& Arguments)
	{
		// The class is looked up once, before anything is sent, and the change then works with the
		// class and not with the name.
		const TSubclassOf<UKRItemDescriptor> Item = FindItemClass(Arguments.Text);
		if (!Item)
		{
			return TEXT("There is no such item.");
		}
		return ChangeRules(Pilot, GetStopIndex(Arguments),
			[Item](FTrainDockingRuleSet& Rules)
			{
				// AddUnique leaves the list alone if the item is in it, so the count tells whether
				// anything changed. With two other items in the filter, the first run goes from 2
				// to 3 and returns true, and a run on the returned rules stays at 3 and returns
				// false.
				const int32 NumBefore = (Rules.*Filter).Num();
				(Rules.*Filter).AddUnique(Item);
				return (Rules.*Filter).Num() != NumBefore;
			});
	}

	// --- Driving ---

	/** Holds the keys that steer the truck towards a goal for one frame, at a speed in km/h. */
	void Steer(FPilot& Pilot, const AKRWheeledVehicle& Truck, const FVector& Goal, int32 Speed)
	{
		// Within this angle neither steering key is held, so that the truck does not swing from
		// side to side around the straight line.
		constexpr double Tolerance = 4.0; // In degrees.
		// The normalized difference turns the short way round. With the goal at 170 degrees and
		// the truck at -170, the plain difference of 340 becomes -20, so A is held and not D.
		const double Angle = FRotator::NormalizeAxis((Goal - Truck.GetActorLocation()).Rotation().Yaw - Truck.GetActorRotation().Yaw);
		Pilot.SetKeyDown(EKeys::A, Speed > 0 && Angle < -Tolerance);
		Pilot.SetKeyDown(EKeys::D, Speed > 0 && Angle > Tolerance);
		Pilot.SetKeyDown(EKeys::W, Truck.GetSpeedInKMH() < Speed);
		Pilot.SetKeyDown(EKeys::S, false);
		// The margin of 5 keeps the engine and the brake from taking turns. At a wanted speed of
		// 25, W is held below 25 and the space bar above 30, and in between the truck rolls. A
		// speed of 0 holds the brake and lets go of the steering.
		Pilot.SetKeyDown(EKeys::SpaceBar, Truck.GetSpeedInKMH() > Speed + 5 || Speed == 0);
	}

	/**
	 * Drives the train along its track to a place, and brakes until it stands. It goes forwards if the place lies before the engine, and otherwise backwards, so
	 * the track must not turn back on the way.
	 */
	FObstacle ParkTrain(FPilot& Pilot, const FVector& Goal)
	{
		constexpr double CruisingSpeed = 1000.0, CrawlingSpeed = 100.0; // In units per second.
		// Serves before the drive, so that the train starts from rest, and after it. While the
		// engine moves, the space bar is held. In the frame in which it stands, the same line
		// releases the key and the step is done.
		const auto Brake = [&Pilot]
		{
			const AKRLocomotive* const Engine = FindAtHand<AKRLocomotive>(Pilot);
			Pilot.SetKeyDown(EKeys::W, false); // The engine changes its direction only when a key is pressed anew.
			Pilot.SetKeyDown(EKeys::S, false);
			Pilot.SetKeyDown(EKeys::SpaceBar, Engine && !Engine->GetVelocity().IsZero());
			return Unless(Engine && Engine->GetVelocity().IsZero(), TEXT("The train does not come to rest."));
		};
		const auto Drive = [&Pilot, Goal]
		{
			constexpr double NearEnough = 50.0, WidthOfTrack = 300.0;
			constexpr float Deceleration = 100.f; // What a full train surely reaches, in units per second squared.
			const AKRLocomotive* const Engine = FindAtHand<AKRLocomotive>(Pilot);
			const AKRTrain* const Train = FindTrainAtHand(Pilot);
			if (!Engine || !Train)
			{
				return FObstacle(NothingAtHand);
			}
			if (const FObstacle Obstacle = CheckDriver(Pilot, *Train); !Obstacle.IsEmpty())
			{
				return Obstacle;
			}
			// The distance along the engine's heading, without the height: positive before the
			// engine, negative behind it. A goal 3000 units ahead and 400 to the side gives 3000.
			const double Distance = (Goal - Engine->GetActorLocation()) | Engine->GetActorForwardVector().GetSafeNormal2D();
			// The sign makes an approach positive in both directions. Backing at 200 towards a
			// goal behind the engine gives -200 times -1, which is 200.
			const double Speed = (Engine->GetVelocity() | Engine->GetActorForwardVector()) * FMath::Sign(Distance); // Towards the goal.
			// At this deceleration a stop from 1000 takes 1000² / 200 = 5000 units, and one from
			// 100 takes 50, which is just NearEnough. The lower limit keeps the train moving until
			// it has arrived.
			const double SpeedWanted = FMath::Clamp<double>(AKRTrain::CalcTargetSpeed(0.f, Deceleration, FMath::Abs(Distance)), CrawlingSpeed, CruisingSpeed);
			// The distance along the heading is also small when the goal lies far off to the side.
			// The second test rules that out.
			const bool bIsThere = FMath::Abs(Distance) < NearEnough && FVector::Dist2D(Goal, Engine->GetActorLocation()) < WidthOfTrack;
			const bool bPulls = !bIsThere && Speed >= 0.0 && Speed < SpeedWanted;
			Pilot.SetKeyDown(EKeys::W, bPulls && Distance > 0.0);
			Pilot.SetKeyDown(EKeys::S, bPulls && Distance < 0.0);
			// Brakes while the train moves away from the goal, when it must stop before it can
			// pull the other way, or when it is clearly too fast. At a wanted speed of 1000 it
			// pulls below 1000, brakes above 1200, and rolls in between.
			Pilot.SetKeyDown(EKeys::SpaceBar, Speed < 0.0 || Speed > 1.2 * SpeedWanted);
			return Unless(bIsThere,
				Engine->HasPower() ? TEXT("The train does not get there. ") + DescribeView(Pilot.GetCharacter()) : FString(TEXT("The train has no power.")));
		};
		Pilot.Then(Brake, 2.0 * FPilot::DefaultPatience); // A train that has driven itself keeps its brake on until its driver starts it anew.
		// Allows for the whole way at crawling speed, plus the default: 20000 units give 10 + 200
		// = 210 seconds.
		Pilot.Then(Drive, FPilot::DefaultPatience + FVector::Dist2D(Pilot.GetCharacter().GetActorLocation(), Goal) / CrawlingSpeed);
		Pilot.Then(Brake);
		// A docked train can wait: he leaves as soon as the station lets it go.
		const AKRTrain* const Train = FindTrainAtHand(Pilot);
		return Train && !Train->IsDocked() ? CheckDriver(Pilot, *Train) : FObstacle();
	}

	/** Returns no obstacle if the player drives the truck. The server takes the calls of a truck only from its driver. */
	FObstacle CheckDriver(const FPilot& Pilot, const AKRWheeledVehicle* Truck)
	{
		// Null would equal the vehicle of a player who drives nothing, so callers first make sure
		// that there is a truck.
		return Unless(Truck == Pilot.GetCharacter().GetDrivenVehicle(), TEXT("The player has to drive the truck for that."));
	}

	/** Drives to a place and, if the vehicle parks there, brakes until it stands. */
	template<bool bParks> FObstacle DriveTo(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double SlowestSpeed = 200.0;
		// Only parking is possible with a train. For "drive to" the test is skipped, and an engine
		// ends at NothingAtHand below.
		if (bParks && FindAtHand<AKRLocomotive>(Pilot))
		{
			return ParkTrain(Pilot, Arguments.GetPlace());
		}
		if (!FindAtHand<AKRWheeledVehicle>(Pilot))
		{
			return NothingAtHand;
		}
		const FVector Goal = Arguments.GetPlace();
		const auto Drive = [&Pilot, Goal]
		{
			constexpr int32 CruisingSpeed = 25, CrawlingSpeed = 5;
			// Parking has to come close, while driving past needs only the general direction, so
			// that several such commands in a row can lead around obstacles.
			constexpr double NearEnough = bParks ? 100.0 : 600.0;
			constexpr double BrakingDistancePerSpeed = 50.0; // In units for each km/h.
			const AKRWheeledVehicle* const Truck = FindAtHand<AKRWheeledVehicle>(Pilot);
			const double Distance = Truck ? FVector::Dist2D(Truck->GetActorLocation(), Goal) : 0.0;
			const bool bIsThere = Truck && Distance <= NearEnough;
			// The speed falls with the distance: 25 km/h from 1250 units on, 20 at 1000, and never
			// less than 5, so that the truck does not stop short of the goal.
			const int32 Speed = bParks ? FMath::Clamp(int32(Distance / BrakingDistancePerSpeed), CrawlingSpeed, CruisingSpeed) : CruisingSpeed;
			if (Truck)
			{
				// On arrival the speed of 0 lets Steer hold the brake. The key stays down after
				// this step has ended, which is what brings a parking truck to rest in the next
				// one.
				Steer(Pilot, *Truck, Goal, bIsThere ? 0 : Speed);
			}
			return Unless(bIsThere,
				Truck && !Truck->HasFuel() ? FString(TEXT("The truck has no fuel."))
										   : TEXT("The truck does not get there. ") + DescribeView(Pilot.GetCharacter()));
		};
		// Allows for the straight way at the slowest speed, plus the default: 20000 units give 10
		// + 100 = 110 seconds.
		Pilot.Then(Drive, FPilot::DefaultPatience + FVector::Dist2D(Pilot.GetCharacter().GetActorLocation(), Goal) / SlowestSpeed);
		if (bParks)
		{
			Pilot.Then(
				[&Pilot]
				{
					const AKRWheeledVehicle* const Truck = FindAtHand<AKRWheeledVehicle>(Pilot);
					return Unless(Truck && Truck->GetSpeedInKMH() == 0, TEXT("The truck does not come to rest."));
				});
		}
		// Arriving leaves the space bar pressed, also when the truck is only to drive past.
		// Without this step the brake would still be held when the next command starts.
		Pilot.Then(
			[&Pilot]
			{
				Pilot.SetKeyDown(EKeys::SpaceBar, false);
				return FObstacle();
			});
		return CheckDriver(Pilot, FindAtHand<AKRWheeledVehicle>(Pilot));
	}

	FObstacle RecordPath(FPilot& Pilot, const FArguments&)
	{
		AKRWheeledVehicle* const Truck = FindAtHand<AKRWheeledVehicle>(Pilot);
		if (!Truck || !CheckDriver(Pilot, Truck).IsEmpty())
		{
			return Truck ? CheckDriver(Pilot, Truck) : NothingAtHand;
		}
		// A toggle must go out just once. The refusals therefore come before it, and the wait is a
		// step of its own, so that trying again does not send it again.
		Truck->Server_ToggleRecording();
		Pilot.Then([&Pilot, bRecords = !Truck->IsRecording()]
			{ return Unless(FindAtHand<AKRWheeledVehicle>(Pilot) && FindAtHand<AKRWheeledVehicle>(Pilot)->IsRecording() == bRecords, NoAnswer); });
		return {};
	}

	/** Switches the autopilot of the truck at hand, or the self-driving of the train. */
	template<bool bOn> FObstacle SetAutopilot(FPilot& Pilot, const FArguments&)
	{
		// Without a truck the request is meant for a train. It carries the wanted state, so it can
		// be sent whatever the present state is.
		AKRWheeledVehicle* const Truck = FindAtHand<AKRWheeledVehicle>(Pilot);
		if (!Truck)
		{
			return Ask(
				Pilot, [](UTransportCalls& Calls) { Calls.Server_SetSelfDriving(bOn); },
				[&Pilot] { return FindTrainAtHand(Pilot) && FindTrainAtHand(Pilot)->IsSelfDrivingEnabled() == bOn; });
		}
		if (const FObstacle Obstacle = CheckDriver(Pilot, Truck); !Obstacle.IsEmpty())
		{
			return Obstacle;
		}
		// The truck's call only toggles, so it is sent just when the state differs. The wait is
		// added in either case, and is done at once if nothing had to change.
		if (Truck->IsAutopilotEnabled() != bOn)
		{
			Truck->Server_ToggleAutoPilot();
		}
		Pilot.Then(
			[&Pilot] { return Unless(FindAtHand<AKRWheeledVehicle>(Pilot) && FindAtHand<AKRWheeledVehicle>(Pilot)->IsAutopilotEnabled() == bOn, NoAnswer); });
		return {};
	}

	// --- Signs ---

	FObstacle Write(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRBuildableWidgetSign* const Sign = FindAtHand<AKRBuildableWidgetSign>(Pilot);
		FString Element, Text;
		FPrefabSignData Content;
		if (Sign)
		{
			Sign->GetSignPrefabData(Content);
		}
		// "Heading Iron Plates" is split at its first space into the element "Heading" and the
		// text "Iron Plates". Without a sign Content has no elements, so this one test also covers
		// that case, and behind it Sign is not null.
		if (!Arguments.Text.Split(TEXT(" "), &Element, &Text) || !Content.TextElementData.Contains(Element))
		{
			return Sign ? TEXT("The sign has no such text.") : NothingAtHand;
		}
		// The operator asserts that the key exists, which the test above has made sure of. It
		// changes this one text, and the rest of the content goes back as it was read.
		Content.TextElementData[Element] = Text;
		Sign->SetPrefabSignData(Content);
		return {};
	}
}

// Each entry holds the pattern, the help text and the handler. The words in capitals stand for
// what the player fills in, which the handler reads from its FArguments. Commands that differ only
// in a mode or in a filter share one handler template, and the template argument makes the choice,
// so that all handlers keep the same signature.
TArray<FCommand> MakeTransportCommands()
{
	return {
		{ TEXT("name NAME"), TEXT("names the open station, drone port, portal or power switch, or the train"), &SetName },
		{ TEXT("load"), TEXT("lets the open truck station or freight platform load vehicles"), &SetLoadMode<true> },
		{ TEXT("unload"), TEXT("lets the open truck station or freight platform unload vehicles"), &SetLoadMode<false> },
		{ TEXT("dock"), TEXT("docks the truck, or the train that he drives by hand, at the station at which it stands"), &Dock },
		{ TEXT("cancel docking"), TEXT("lets the docked train leave early"), &CancelDocking },
		{ TEXT("link PORTAL"), TEXT("links the open portal with the one of this name"), &Link },
		{ TEXT("unlink"), TEXT("parts the open portal from the one with which it is linked"), &Unlink },
		{ TEXT("pair PORT"), TEXT("sends the drone of the open port to the port of this name"), &Pair },
		{ TEXT("unpair"), TEXT("leaves the drone of the open port without a destination"), &Unpair },
		{ TEXT("stop at STATION"), TEXT("adds a stop to the time table of the train"), &AddStop },
		{ TEXT("stop N for SECONDS"), TEXT("sets how long the train stays at a stop"), &SetDuration },
		{ TEXT("stop N until full"), TEXT("lets the train stay at a stop until its wagons are full or, where they are unloaded, empty"), &WaitForCargo },
		{ TEXT("stop N loads ITEM"), TEXT("lets the train load only this item there, and those that were named before"),
			&AddToFilter<&FTrainDockingRuleSet::LoadFilterDescriptors> },
		{ TEXT("stop N unloads ITEM"), TEXT("lets the train unload only this item there, and those that were named before"),
			&AddToFilter<&FTrainDockingRuleSet::UnloadFilterDescriptors> },
		{ TEXT("remove stop N"), TEXT("removes a stop from the time table of the train"), &RemoveStop },
		{ TEXT("go to stop N"), TEXT("sends the train to a stop"), &GoToStop },
		{ TEXT("drive to X Y"), TEXT("steers the truck to a place, and past it"), &DriveTo<false> },
		{ TEXT("park at X Y"), TEXT("steers the truck to a place, or drives the train along its track, and stops there"), &DriveTo<true> },
		{ TEXT("record path"), TEXT("starts to record the path of the truck, or gives that up"), &RecordPath },
		{ TEXT("autopilot on"), TEXT("lets the truck follow its path as soon as nobody sits in it, or the train its time table"), &SetAutopilot<true> },
		{ TEXT("autopilot off"), TEXT("gives the controls back to the driver"), &SetAutopilot<false> },
		{ TEXT("write ELEMENT TEXT"), TEXT("writes one of the texts of the open sign, such as its Heading"), &Write },
	};
}
