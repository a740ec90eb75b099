#pragma once

#include "HandsFixture.h"
#include "Math/RandomStream.h"
#include "Views.h"
#include "WheeledVehicles/KRVehicle.h"

#include <list>

/**
 * Players on bad lines who get into vehicles and out again, all within moments. The seed decides what they do.
 *
 * After that, the lines are quiet. All machines must agree on who sits where, also that of a player who joins then, and everybody's keys must work.
 */
class FSeatsFixture : public FHandsFixture
{
protected:
	struct FPerson
	{
		/** Null while he has left the game. */
		FTestWorld* Client = nullptr;
		FString Name;
		/** What he looks at while he is on foot, on the server. */
		TWeakObjectPtr<AKRVehicle> Goal;
		FKey HeldKey;
		double NextDeed = 0.0;
	};

	virtual ~FSeatsFixture() override;

	/** Lets players into the server's world. */
	void LetIn(int32 NumPlayers);
	/** Plays FRounds up to the first fault. Each round has a seed of its own, from the given one on. */
	void PlayRounds(int32 ShortForm, int32 FirstSeed);

	/** Places the vehicles for a round, and the players beside them. */
	virtual void Prepare() = 0;
	/** Does something to a vehicle, or to a player who may use it. */
	virtual void HappenToVehicle(FPerson& Person, AKRVehicle& Vehicle) = 0;
	/** Called when all players are well again, before anybody compares. */
	virtual void Gather() {}
	/** Returns the vehicles that the players get into at the end, one after the other. */
	virtual TArray<AKRVehicle*> FindLastGoals() = 0;

	static bool IsInGame(const FPerson& Person) { return Person.Client && Person.Client->GetPlayer() && GetServerController(*Person.Client); }
	static AKRPlayerController& GetOwnPlayer(const FPerson& Person) { return *CastChecked<AKRPlayerController>(Person.Client->GetPlayer()); }
	static AKRPlayerController& GetServerPlayer(const FPerson& Person) { return *CastChecked<AKRPlayerController>(GetServerController(*Person.Client)); }
	static AKRCharacterPlayer* GetBody(const FPerson& Person) { return Cast<AKRCharacterPlayer>(GetServerPlayer(Person).GetControlledCharacter()); }
	static bool Drives(const FPerson& Person) { return GetBody(Person) && GetBody(Person)->GetDrivenVehicle(); }

	/** Returns whether the player's machine must know the actor. */
	static bool IsInSight(const FPerson& Person, const AActor& Actor)
	{
		constexpr double Distance = 35000.0;
		const APawn* const Pawn = GetServerPlayer(Person).GetPawn();
		return Pawn && FVector::Dist(Pawn->GetActorLocation(), Actor.GetActorLocation()) < Distance;
	}

	/** Returns the vehicles that have a seat. */
	TArray<AKRVehicle*> FindVehicles() const;
	/** Chooses goals for the players, and places them there. Usually, most of them want the same seat. */
	void ChooseGoals();
	void PlaceBeside(const FPerson& Person, const AKRVehicle& Vehicle, double Shift);
	/** Does nothing while the player's body or his own machine's view of it is seated. */
	static void PlaceAt(const FPerson& Person, const FVector& Feet);
	void Note(const FString& Text) { Story += FString::Printf(TEXT("%7.2f %s\n"), (*Server)->GetTimeSeconds(), *Text); }
	void Blame(const FPerson& Person, const FString& Fault) { Faults += Person.Name + TEXT(" ") + Fault + TEXT("\n"); }

	float LongestBustle = 5.f;
	std::list<FPerson> People;
	FRandomStream Random;

private:
	FTestKeys KeysOfPerson(const FPerson& Person) { return FTestKeys(*this, Person.Client->GetPlayer()); }

	/** Plays for some seconds, and returns what is wrong after that. */
	FString PlayRound(int32 Seed);
	void LookAtGoal(const FPerson& Person);
	void ReleaseKey(FPerson& Person);
	void Bustle();
	void HappenSomething();
	void ComeBack(FPerson& Person);
	void ComeToRest();

	/** These two tell how a machine sees a body or a vehicle. Names are those of the server. */
	FString Describe(const AKRCharacterPlayer* Body, TFunctionRef<const UObject*(const UObject*)> FindOriginal);
	FString Describe(const AKRVehicle* Vehicle, TFunctionRef<const UObject*(const UObject*)> FindOriginal);
	/** Compares who sits where on the player's machine with the server, and looks for driving keys that he should not have. */
	void CompareVehicles(const FPerson& Person, const TCHAR* When);
	void Compare(const TCHAR* When);
	/** Lets somebody join, and compares with him. */
	void CompareWithNewcomer(const TCHAR* When);

	void HoldAll(const FKey& Key, double Seconds, TFunctionRef<bool(const FPerson&)> IsMeant);
	void ReleaseAll(const FKey& Key);
	void TryPedals();
	void GetOut();
	void TryFeet();
	/** Everybody gets in and out once more. */
	void TryUseKey();

	FString Faults, Story;
};
