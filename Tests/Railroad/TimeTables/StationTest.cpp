/*
 * Checks the names that train stations get and how clients learn of them. The name belongs to the
 * station identifier and not to the building, so the tests hold on to identifiers. In the second
 * test a client knows the identifier of a station whose building it does not have, and follows a
 * change of name made on the server.
 */
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Stations.h"

namespace
{
	class TrainStations : public FBuildingFixture
	{
	public:
		FTestWorld& World = Open();
	};
}

TEST_F(TrainStations, NewStationsGetNamesThatNoOtherStationHas)
{
	TArray<AKRTrainStationIdentifier*> Stations;
	const auto Add = [&]
	{ return Stations.Add_GetRef(SpawnBuilding<AKRBuildableRailroadStation>(World, TEXT("Railroad/Build_Halt"))->GetStationIdentifier()); };
	const auto GetName = [&](int32 Index) { return Stations[Index]->GetStationName().ToString(); };
	const FString FirstName = Add()->GetStationName().ToString();

	// A player takes a name that a later station would have got.
	const FString TakenName = Add()->GetStationName().ToString();
	Stations[1]->SetStationName(FText::FromString(TEXT("Home")));
	Add()->SetStationName(FText::FromString(TakenName.ToUpper()));
	while (Stations.Num() < 201)
	{
		Add();
	}

	// A set of FString ignores case, so the name taken in capitals above would still collide with
	// the same name in its usual spelling.
	TSet<FString> Names;
	for (int32 Index = 0; Index < Stations.Num(); ++Index)
	{
		bool bKnown = false;
		Names.Add(GetName(Index), &bKnown);
		EXPECT_FALSE(bKnown) << testing::PrintToString(GetName(Index));
		// The first 40 stations, at index 0 to 39, have names of another kind. From index 40 on
		// the names begin with Station, except at 199.
		EXPECT_EQ(GetName(Index).StartsWith(TEXT("Station ")), Index >= 40 && Index != 199) << Index;
	}
	// The number is one more than the index, as it counts from 1.
	EXPECT_EQ(GetName(40), TEXT("Station 41"));

	// The first name of a world is always the same.
	FTestWorld& OtherWorld = Open();
	EXPECT_EQ(
		SpawnBuilding<AKRBuildableRailroadStation>(OtherWorld, TEXT("Railroad/Build_Halt"))->GetStationIdentifier()->GetStationName().ToString(), FirstName);
}

TEST_F(TrainStations, ClientsKnowTheNamesOfStationsThatAreFarAway)
{
	// An Unreal unit is a centimetre, so this is 30 kilometres from the origin.
	const FVector FarAway(3000000.0, 0.0, 0.0);
	AKRTrainStationIdentifier* const Station =
		PlaceStation(LayTrack(World, FarAway, FarAway + FVector(1600.0, 0.0, 0.0)), TEXT("Outpost"))->GetStationIdentifier();
	FTestWorld& Client = OpenClient(World);
	Advance(1.0);

	TArray<AKRTrainStationIdentifier*> Known;
	AKRRailroadSubsystem::Get(Client.Get())->GetTrainStations(Station->GetTrackGraphID(), Known);
	ASSERT_EQ(Known.Num(), 1);
	// The identifier has reached the client, but the building has not.
	EXPECT_FALSE(Known[0]->GetStation());
	EXPECT_EQ(Known[0]->GetStationName().ToString(), TEXT("Outpost"));

	// Only the server can rename a station. The map shows the new name too.
	Known[0]->SetStationName(FText::FromString(TEXT("Mine")));
	EXPECT_EQ(Known[0]->GetStationName().ToString(), TEXT("Outpost"));
	// Setting the text on the map also renames the station, as the name read below shows.
	Station->SetActorRepresentationText(FText::FromString(TEXT("Far End")));
	Advance(2.0);
	EXPECT_EQ(Known[0]->GetStationName().ToString(), TEXT("Far End"));
	const UKRActorRepresentation* const Representation = AKRActorRepresentationManager::Get(Client.Get())->FindActorRepresentation(Known[0]);
	ASSERT_TRUE(Representation);
	EXPECT_EQ(Representation->GetRepresentationText().ToString(), TEXT("Far End"));
	EXPECT_EQ(Representation->GetRepresentationType(), ERepresentationType::RT_TrainStation);
}
