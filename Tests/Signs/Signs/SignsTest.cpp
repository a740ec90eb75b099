/*
 * Checks that signs have the same content, look and place on the server, on its clients and after
 * a save is loaded. Most tests put signs at numbered spots, change the content on one side, let
 * time pass for the network and compare the copies found at the same spot in another world. The
 * later tests place signs with the build gun of a remote player named Ada, where a click either
 * starts a pole or completes the building. Data versions show whether the server took an edit.
 */
#include "Buildables/KRBuildablePixelSign.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "KRGameState.h"
#include "Materials/MaterialInterface.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "RemoteBuilders.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SetValue.h"
#include "Signs/KRSignDataRemoteCallObject.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignSubsystem.h"
#include "UObject/CoreNet.h"
#include "UObject/PropertyTag.h"
#include "SeedOf.h"

#include <limits>

namespace
{
	// A sign is a different object in each world, so its place serves as its identity. Spots lie
	// 300 apart: number 2 is at Site + (600, 0, 200).
	FVector Spot(int32 Index) { return Site + FVector(300.0 * Index, 0, 200); }
	AKRBuildableWidgetSign* SignAt(UWorld* World, int32 Index) { return FindBuildingAt<AKRBuildableWidgetSign>(World, Spot(Index)); }
	AKRBuildableWidgetSign* PutSign(UWorld* World, int32 Index, const TCHAR* Class = TEXT("Signs/Build_NoticeBoard"))
	{
		return SpawnBuilding<AKRBuildableWidgetSign>(World, Class, Spot(Index));
	}

	FPrefabSignData ContentOf(const AKRBuildableWidgetSign* Sign)
	{
		FPrefabSignData Data;
		Sign->GetSignPrefabData(Data);
		return Data;
	}
	FString BodyOf(const AKRBuildableWidgetSign* Sign) { return ContentOf(Sign).TextElementData.FindRef(TEXT("Body")); }
	// Reads the whole content, lets the caller change it and sets it again, so fields that the
	// caller leaves alone keep their values. Called on a client's sign, this is an edit by that
	// client.
	void Edit(AKRBuildableWidgetSign* Sign, TFunctionRef<void(FPrefabSignData&)> Change)
	{
		FPrefabSignData Data = ContentOf(Sign);
		Change(Data);
		Sign->SetPrefabSignData(Data);
	}
	void Write(AKRBuildableWidgetSign* Sign, const FString& Text)
	{
		Edit(Sign, [&](FPrefabSignData& Data) { Data.TextElementData.Add(TEXT("Body"), Text); });
	}

	class Signs : public FRemoteBuilders
	{
	public:
		void AddAda()
		{
			// The recipes are unlocked before Ada joins, so she enters a game that already has
			// them.
			Unlock({ TEXT("Signs/Recipe_NoticeBoard"), TEXT("Signs/Recipe_Plaque"), TEXT("Signs/Recipe_SignPost") });
			Ada = AddBuilder(TEXT("?Name=Ada"));
		}
	};
}

TEST_F(Signs, ClientsThatEditAndJoinOverABadLineEndWithTheServersContent)
{
	constexpr int32 NumSigns = 25;
	for (int32 Index = 0; Index < NumSigns; ++Index)
	{
		PutSign(Server, Index);
	}
	TArray<FTestWorld*> Clients = { &OpenClient(Server, TEXT("?Name=Ada")), &OpenClient(Server, TEXT("?Name=Bo")) };
	// The first two clients have joined by now; the third joins in round 30, over the bad line.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.1, .Duplicates = 0.05, .Seed = SeedOf(1) });

	FRandomStream Random(SeedOf(7));
	for (int32 Round = 0; Round < 60; ++Round)
	{
		const int32 Index = Random.RandHelper(NumSigns);
		// The client may lack the sign, because it was dismantled or has not arrived yet.
		if (AKRBuildableWidgetSign* const Sign = SignAt(*Clients[Random.RandHelper(Clients.Num())], Index))
		{
			Write(Sign, FString::Printf(TEXT("Torfv\u00e4g %d"), Round));
		}
		// Every tenth round dismantles the very sign that was just chosen for an edit, so the edit
		// can reach a server where its sign is gone. With six such rounds, at least 19 of the 25
		// signs remain.
		if (AKRBuildableWidgetSign* const Doomed = Round % 10 == 0 ? SignAt(Server, Index) : nullptr)
		{
			IKRDismantleInterface::Execute_Dismantle(Doomed);
		}
		if (Round == 30)
		{
			Clients.Add(&OpenClient(Server, TEXT("?Name=Cy")));
		}
		Advance(0.2);
	}
	Advance(10);

	int32 NumEdited = 0;
	for (int32 Index = 0; Index < NumSigns; ++Index)
	{
		const AKRBuildableWidgetSign* const Truth = SignAt(Server, Index);
		NumEdited += Truth && BodyOf(Truth).StartsWith(TEXT("Torfv\u00e4g"));
		for (FTestWorld* Client : Clients)
		{
			ASSERT_EQ(SignAt(*Client, Index) != nullptr, Truth != nullptr) << Index;
			// The GUID stands for the whole content, so one comparison covers texts, icons,
			// colours and layout. The assertion before it makes sure that the client's sign exists
			// when the server's does.
			EXPECT_TRUE(!Truth || ContentOf(SignAt(*Client, Index)).GetGUID() == ContentOf(Truth).GetGUID()) << Index;
		}
	}
	// Without this, a run in which no edit arrived would pass as well, since unedited signs agree
	// too.
	EXPECT_GT(NumEdited, 10);
}

TEST_F(Signs, TheServerIgnoresHostileEditsAndKeepsItsLayout)
{
	AKRBuildableWidgetSign* const Truth = PutSign(Server, 0);
	FTestWorld& Client = OpenClient(Server);
	Advance(2);
	const FPrefabSignData Before = ContentOf(Truth);
	EXPECT_EQ(Before.TextElementData[TEXT("Heading")], TEXT("Notice"));
	// Each edit starts from the content before the first one, so nothing of a refused edit gets
	// into the next.
	const auto Send = [&](TFunctionRef<void(FPrefabSignData&)> Change)
	{
		FPrefabSignData Data = Before;
		Change(Data);
		SignAt(Client, 0)->SetPrefabSignData(Data);
		Advance(2);
	};

	// The NaN and the 65500 characters have to be refused as a whole, which leaves the version at
	// 1.
	Send([](FPrefabSignData& Data) { Data.Glossiness = std::numeric_limits<float>::quiet_NaN(); });
	Send([](FPrefabSignData& Data) { Data.TextElementData[TEXT("Body")] = FString::ChrN(65500, TEXT('x')); });
	EXPECT_EQ(Truth->GetDataVersion(), 1);

	Send(
		[](FPrefabSignData& Data)
		{
			Data.PrefabLayout.Reset();
			Data.TextElementData[TEXT("Body")] = FString::ChrN(150, TEXT('x'));
			Data.TextElementData.Add(TEXT("New"), FString::ChrN(150, TEXT('x')));
		});
	// Reading from the restarted server checks the saved content too. The missing layout did not
	// replace the old one, Body kept its 150 characters, and the element that the sign did not
	// have before was cut to 100.
	const FPrefabSignData Loaded = ContentOf(SignAt(Restart(Server), 0));
	EXPECT_TRUE(Loaded.PrefabLayout == Before.PrefabLayout);
	EXPECT_EQ(Loaded.TextElementData[TEXT("Body")].Len(), 150);
	EXPECT_EQ(Loaded.TextElementData[TEXT("New")].Len(), 100);
	EXPECT_EQ(Loaded.IconElementData[TEXT("Icon")], 3);
}

TEST_F(Signs, AClientCannotStoreALongPathAsTheLayout)
{
	AKRBuildableWidgetSign* const Truth = PutSign(Server, 0);
	FTestWorld& Client = OpenClient(Server);
	Advance(2);
	const TSoftClassPtr<UKRSignPrefabWidget> Layout = ContentOf(Truth).PrefabLayout;

	const FSoftObjectPath Long(Layout.ToSoftObjectPath().GetAssetPath(), FString::ChrN(60000, TEXT('x')));
	Edit(SignAt(Client, 0), [&](FPrefabSignData& Data) { Data.PrefabLayout = TSoftClassPtr<UKRSignPrefabWidget>(Long); });
	// Version 2 proves that the edit arrived and was taken. Without waiting for it, an unchanged
	// layout would prove nothing.
	ASSERT_TRUE(AdvanceUntil([&] { return Truth->GetDataVersion() == 2; }, 20));
	EXPECT_TRUE(ContentOf(Truth).PrefabLayout == Layout);
}

TEST_F(Signs, AFloodOfRequestsGetsFewBytesInAFrame)
{
	FTestWorld& Client = OpenClient(Server);
	FSignRPC_Data Request;
	for (int32 Index = 0; Index < 10; ++Index)
	{
		Request.Signs.Add(PutSign(Server, Index));
	}
	Advance(3);
	for (AKRBuildableWidgetSign* const Sign : Request.Signs)
	{
		Write(Sign, FString::ChrN(60000, TEXT('x')));
	}

	// In full, these answers would be 120 MB, and the server would close the connection.
	UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	UKRSignDataRemoteCallObject* const RemoteCalls =
		CastChecked<AKRPlayerController>(Connection->PlayerController)->GetRemoteCallObjectOfClass<UKRSignDataRemoteCallObject>();
	// Calling the implementation on the server skips the network, so all requests fall into one
	// frame. 200 requests for 10 signs of 60000 characters make 120 million characters.
	for (int32 Round = 0; Round < 200; ++Round)
	{
		RemoteCalls->Server_RequestSignData_Implementation(Request);
	}
	Tick();
	ASSERT_EQ(Connection->GetConnectionState(), USOCK_Open);

	// The connection has to do more than survive: once the backlog has drained, a short new text
	// still gets through.
	Write(Request.Signs[9], TEXT("Quiet again"));
	EXPECT_TRUE(AdvanceUntil([&] { return BodyOf(SignAt(Client, 9)) == TEXT("Quiet again"); }, 300, 0.1f));
}

TEST_F(Signs, ASignThatArrivesBeforeTheGameStateKnowsTheSubsystemIsAskedFor)
{
	FTestWorld& Client = OpenClient(Server);
	Advance(1);
	AKRGameState* const GameState = Client->GetGameState<AKRGameState>();
	// The client's game state loses its pointer, as if the sign had overtaken it on the way.
	SetValue(GameState, TEXT("mSignSubsystem"), TObjectPtr<AKRSignSubsystem>());
	AKRSignSubsystem* const Subsystem = Client->SpawnActorDeferred<AKRSignSubsystem>(AKRSignSubsystem::StaticClass(), FTransform::Identity);
	// The role is set between the deferred spawn and its completion, so the subsystem already
	// counts as replicated when it begins play.
	Subsystem->SetRole(ROLE_SimulatedProxy);
	Subsystem->FinishSpawning(FTransform::Identity);

	Write(PutSign(Server, 0), TEXT("Early"));
	// The order is the point here: the sign has to be there while the pointer is still empty, and
	// the pointer is set afterwards.
	ASSERT_TRUE(AdvanceUntil([&] { return SignAt(Client, 0) != nullptr; }, 5));
	SetValue(GameState, TEXT("mSignSubsystem"), TObjectPtr<AKRSignSubsystem>(Subsystem));
	Advance(2);
	EXPECT_EQ(BodyOf(SignAt(Client, 0)), TEXT("Early"));
}

TEST_F(Signs, AClientPastesTextsIconsColoursAndTheLayoutForEverybody)
{
	AKRBuildableWidgetSign* const Original = PutSign(Server, 0);
	AKRBuildableWidgetSign* const Copy = PutSign(Server, 1);
	Edit(Original,
		[](FPrefabSignData& Data)
		{
			Data.PrefabLayout = LoadContentClass(TEXT("Signs/Layout_NoticeStacked"));
			Data.TextElementData[TEXT("Body")] = TEXT("Mind the bog");
			// 0x10001 is 65537, so an id cut to 16 bits would arrive as 1 and be noticed.
			Data.IconElementData[TEXT("Icon")] = 0x10001;
			Data.AuxiliaryColor = FLinearColor::Red;
			Data.Glossiness = 0.5f;
		});
	FTestWorld& Client = OpenClient(Server);
	Advance(2);

	AKRPlayerState* const Player = Client.GetPlayer()->GetPlayerState<AKRPlayerState>();
	Player->CopyFactoryClipboard(SignAt(Client, 0));
	Player->PasteFactoryClipboard(SignAt(Client, 1));
	Advance(2);
	EXPECT_EQ(ContentOf(Copy).GetGUID(), ContentOf(Original).GetGUID());
	EXPECT_EQ(Copy->GetDataVersion(), 2) << "The answer must not be sent back as another edit.";
	EXPECT_FALSE(Copy->PasteSettings_Implementation(nullptr));
}

TEST_F(Signs, TheLayoutOfAnOlderSaveIsReadInEachOfItsForms)
{
	UObject* Layout = LoadContentClass(TEXT("Signs/Layout_NoticeStacked"));
	FKRSignPrefabLayoutWidgetConversionHelper Helper = { .PrefabLayoutWidget = CastChecked<UClass>(Layout) };
	int32 Number = 7;
	// The same property is written under four types, as saves may contain it. The first three have
	// to yield the layout and let the old text through; the integer has to be skipped, which
	// leaves the sign with its usual text.
	const struct
	{
		const TCHAR* Type;
		TFunction<void(FArchive&)> WriteValue;
		bool bIsRead;
	} Forms[] = {
		{ TEXT("StructProperty"), [&](FArchive& Ar) { Helper.StaticStruct()->SerializeItem(Ar, &Helper, nullptr); }, true },
		{ TEXT("SoftObjectProperty"), [&](FArchive& Ar) { Ar << Helper.PrefabLayoutWidget; }, true },
		{ TEXT("ObjectProperty"), [&](FArchive& Ar) { Ar << Layout; }, true },
		{ TEXT("IntProperty"), [&](FArchive& Ar) { Ar << Number; }, false },
	};

	for (const auto& Form : Forms)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes, true);
		FObjectAndNameAsStringProxyArchive Out(Writer, false);
		FPropertyTag Tag;
		Tag.Name = TEXT("mActivePrefabLayout");
		Tag.Type = Form.Type;
		Tag.StructName = Helper.StaticStruct()->GetFName();
		// The length of the value is not known yet, so the tag is written with size 0 and
		// WriteSize() fills it in afterwards. The empty tag at the end tells the reader that no
		// property follows.
		const int64 SizeOffset = Tag.Write(Out, 0, 0);
		const int64 Begin = Out.Tell();
		Form.WriteValue(Out);
		FPropertyTag::WriteSize(Out, SizeOffset, Begin);
		FPropertyTag End;
		Out << End;

		// The distance between the pointers is the index of the form, so each sign gets a spot of
		// its own.
		const AKRBuildableWidgetSign* const Sign = SpawnBuilding<AKRBuildableWidgetSign>(Server, TEXT("Signs/Build_NoticeBoard"), Spot(int32(&Form - Forms)),
			[&](AKRBuildableWidgetSign& Loaded)
			{
				FMemoryReader Reader(Bytes, true);
				FObjectAndNameAsStringProxyArchive In(Reader, true);
				// The bytes are read into the sign while it is being spawned, and PostLoadGame
				// follows once the old text is in place, as it converts both.
				Loaded.GetClass()->SerializeTaggedProperties(In, reinterpret_cast<uint8*>(&Loaded), nullptr, nullptr);
				SetValue(&Loaded, TEXT("mPrefabTextElementSaveData"), TArray<FPrefabTextElementSaveData>{ { TEXT("Body"), TEXT("Old news") } });
				Loaded.PostLoadGame_Implementation(30, 0);
			});
		EXPECT_EQ(ContentOf(Sign).PrefabLayout.Get() == Layout, Form.bIsRead) << TCHAR_TO_UTF8(Form.Type);
		EXPECT_EQ(BodyOf(Sign), Form.bIsRead ? TEXT("Old news") : TEXT("Write here"));
	}
}

TEST_F(Signs, ACutPayloadIsDiscardedAndAFlippedOneDoesNoHarm)
{
	AddAda();
	AKRBuildableWidgetSign* const Sign = PutSign(Server, 0);
	AKRBuildableWidgetSign* const Gone = PutSign(Server, 1);
	Replicate();
	// The sign is destroyed after it has been replicated, so the first payload refers to an actor
	// that no longer exists.
	Gone->Destroy();

	UPackageMap* const Map = Ada.OnServer->GetPackageMap();
	const auto Damage = [Map]<class T>(T Payload)
	{
		bool bSuccess = false;
		FNetBitWriter Writer(Map, 8192);
		EXPECT_TRUE(Payload.NetSerialize(Writer, Map, bSuccess));
		const auto Read = [&](const uint8* Bytes, int64 NumBits)
		{
			FNetBitReader Reader(Map, Bytes, NumBits);
			return T().NetSerialize(Reader, Map, bSuccess);
		};
		EXPECT_TRUE(Read(Writer.GetData(), Writer.GetNumBits()));
		// A step of 3 touches all eight bit positions within every three bytes. Bit 27, for
		// example, is in byte 3 and is flipped with the mask 8.
		for (int64 Bit = 0; Bit < Writer.GetNumBits(); Bit += 3)
		{
			EXPECT_FALSE(Read(Writer.GetData(), Bit)) << Bit;
			TArray<uint8> Flipped(Writer.GetData(), int32(Writer.GetNumBytes()));
			Flipped[int32(Bit / 8)] ^= 1 << Bit % 8;
			// The result is ignored on purpose: a flipped bit can still give a readable payload,
			// such as another letter in a text. The read just has to come to an end.
			Read(Flipped.GetData(), Writer.GetNumBits());
		}
	};
	Damage(FSignRPC_Data{ .Signs = { Gone, Sign }, .IsResponse = true });
	Damage(FClientSetSignData{ .Sign = Sign, .SignData = ContentOf(Sign) });
}

TEST_F(Signs, EqualSignsShareAFaceAndGetItBackAfterGlowingPlainly)
{
	AKRBuildableWidgetSign* const Truth = PutSign(Server, 0, TEXT("Signs/Build_Plaque"));
	PutSign(Server, 1, TEXT("Signs/Build_Plaque"));
	FTestWorld& Client = OpenClient(Server);
	Advance(2);
	const auto FaceAt = [&](int32 Index) { return SignAt(Client, Index)->mSignProxyPlane->GetMaterial(0); };
	UTexture* Drawn = nullptr;
	ASSERT_TRUE(FaceAt(0) && FaceAt(0)->GetTextureParameterValue(TEXT("Texture"), Drawn));
	EXPECT_EQ(FaceAt(0), FaceAt(1));

	FPrefabSignData Earlier = ContentOf(Truth);
	Edit(Truth,
		[](FPrefabSignData& Data)
		{
			// With equal colours nothing on the face can be told apart, so the sign changes from
			// its drawn texture to a plain glowing material. The strength goes into the custom
			// data of the component, which leaves the material itself shareable.
			Data.ForegroundColor = Data.BackgroundColor;
			Data.Emissive = 2;
		});
	Advance(2);
	EXPECT_EQ(FaceAt(0)->GetName(), TEXT("Mat_Glow"));
	EXPECT_EQ(SignAt(Client, 0)->mSignProxyPlane->GetCustomPrimitiveDataFloat(3), 5.f);

	Truth->SetPrefabSignData(Earlier);
	Advance(2);
	// The neighbour was not edited, so equal pointers mean that the sign found the shared face
	// again.
	EXPECT_EQ(FaceAt(0), FaceAt(1));
}

TEST_F(Signs, TheBlueprintHooksCarryTheLiveIconsAsPersistentIds)
{
	const auto SetIcons = [](AKRBuildableWidgetSign* Sign, int32 Icon, int32 Blank)
	{ Edit(Sign, [&](FPrefabSignData& Data) { Data.IconElementData = { { TEXT("Icon"), Icon }, { TEXT("Blank"), Blank } }; }); };
	AKRBuildableWidgetSign* const Sign = PutSign(Server, 0);
	SetIcons(Sign, 0x10001, -1);
	Sign->PreSerializedToBlueprint();

	// These are the local ids as another world would have saved them.
	SetIcons(Sign, 1, 2);
	// The live content is 1 and 2 at this point. A hook that left it alone would fail, as the ids
	// put by before have to return, including the -1 of an icon that is not set.
	Sign->PostSerializedFromBlueprint(false);
	EXPECT_EQ(ContentOf(Sign).IconElementData[TEXT("Icon")], 0x10001);
	EXPECT_EQ(ContentOf(Sign).IconElementData[TEXT("Blank")], -1);
}

TEST_F(Signs, EverybodySeesWhatIsPaintedOnAMosaicAlsoWhoJoinsLater)
{
	AKRBuildablePixelSign* const Mosaic = Put<AKRBuildablePixelSign>(TEXT("Signs/Build_Mosaic"), Spot(0));
	FTestWorld& Watcher = OpenClient(Server, TEXT("?Name=Bob"));
	Advance(5);
	Mosaic->SetPixelColor(3, FLinearColor::White);
	Advance(2);
	FTestWorld& Newcomer = OpenClient(Server, TEXT("?Name=Cleo"));
	Advance(5);
	for (FTestWorld* const Client : { &Watcher, &Newcomer })
	{
		const auto* const Seen = FindBuildingAt<AKRBuildablePixelSign>(*Client, Spot(0));
		ASSERT_TRUE(Seen);
		EXPECT_EQ(Seen->GetColorOfPixel(3), FLinearColor::White);
		// Each instance has three floats, one per colour channel, so 3 * 3 is the red of instance
		// 3. With a single mosaic in the world, pixel and instance numbers coincide.
		EXPECT_EQ(Seen->GetPixelInstanceManager()->GetInstanceComponent()->PerInstanceSMCustomData[3 * 3], 1.f);
	}
}

TEST_F(Signs, PixelsKeepTheirInstancesWhenAnotherSignGoesAndTheirColoursInASave)
{
	TArray<AKRBuildablePixelSign*> Mosaics;
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Mosaics.Add(Put<AKRBuildablePixelSign>(TEXT("Signs/Build_Mosaic"), Spot(Index)));
	}
	Mosaics[0]->Destroy();
	// The point lies far outside the sign and is drawn to its nearest corner. A mosaic has 8 rows
	// of 16 pixels, and the first pixel of the top row is 7 * 16 = 112.
	const int32 TopLeft = Mosaics[2]->GetIndexOfHitPixel(Spot(2) + FVector(-500, 0, 500));
	ASSERT_EQ(TopLeft, 7 * 16);
	Mosaics[2]->SetPixelColor(TopLeft, FLinearColor(0.5f, 1, 0));

	const UInstancedStaticMeshComponent* const Pixels = Mosaics[2]->GetPixelInstanceManager()->GetInstanceComponent();
	// Instance numbers can change when another mosaic goes, so the handle has to be asked for the
	// current one.
	const int32 Instance = Mosaics[2]->GetSignHandle().InstanceIndices[TopLeft];
	FTransform Place;
	ASSERT_TRUE(Pixels->GetInstanceTransform(Instance, Place, true));
	// The component is shared: two remaining mosaics of 128 pixels make 256 instances.
	EXPECT_EQ(Pixels->GetInstanceCount(), 256);
	EXPECT_TRUE(IsNear(Place.GetLocation(), Spot(2) + FVector(-75, 30, 35)));
	EXPECT_EQ(Pixels->PerInstanceSMCustomData[Instance * 3], 0.5f);

	// A pixel takes three bytes, so the fourth byte is the red of pixel 1 and the array ends in
	// the middle of that pixel. Loading has to cope with an array this short.
	SetValue(Mosaics[1], TEXT("mColorArray"), TArray<uint8>{ 255, 0, 0, 255 });
	FTestWorld& Loaded = Restart(Server);
	// Colours are saved as bytes: 0.5 * 255 is 127.5, which is cut to 127.
	EXPECT_EQ(FindBuildingAt<AKRBuildablePixelSign>(Loaded, Spot(2))->GetColorOfPixel(TopLeft).R, 127 / 255.f);
	EXPECT_EQ(FindBuildingAt<AKRBuildablePixelSign>(Loaded, Spot(1))->GetColorOfPixel(1).R, 1.f);
}

TEST_F(Signs, AClientPlacesASignOnAPoleAndAnotherOnTopOfIt)
{
	AddAda();
	Ada.Gun->Hold(TEXT("Signs/Recipe_NoticeBoard"));
	Ada.Gun->AimAt(Site);
	// On the ground the first click just fixes the foot of the pole; the second sets its height.
	// The aim at 390 snaps to 400, and the board's centre lies 50 above the pole's end, at 450.
	ASSERT_FALSE(Ada.Click());
	Ada.AimAtHeight(Site, 390);
	ASSERT_TRUE(Ada.Click());
	AKRBuildableWidgetSign* const Board = Ada.Build<AKRBuildableWidgetSign>();
	ASSERT_EQ(Board->mSignPoles.Num(), 1);
	EXPECT_EQ(Board->mSignPoles[0]->mHeight, 400.f);
	EXPECT_TRUE(IsNear(Board->GetActorLocation(), Site + FVector(0, 0, 450)));
	Advance(5);
	TArray<AActor*> Parts;
	IKRDismantleInterface::Execute_GetChildDismantleActors(FindBuildableAt(Ada.GetWorld(), Board->GetActorLocation()), Parts);
	EXPECT_EQ(Parts.Num(), 1) << "Ada's gun marks the pole too, and counts what it gives back.";

	const FTransform Frame = Board->GetActorTransform();
	Ada.Gun->Hold(TEXT("Signs/Recipe_Plaque"));
	// The second point is where Ada looks from, in front of the board. The plaque snaps from 22 to
	// 25 sideways and moves up to rest on the board's upper edge, so it needs no pole.
	Ada.Gun->AimAt(Frame.TransformPosition(FVector(22, 10, 40)), Frame.TransformPosition(FVector(22, 500, 40)));
	ASSERT_TRUE(Ada.Click());
	const AKRBuildableWidgetSign* const Plaque = Ada.Build<AKRBuildableWidgetSign>();
	EXPECT_TRUE(Plaque->mSignPoles.IsEmpty());
	EXPECT_TRUE(IsNear(Plaque->GetActorLocation(), Frame.TransformPosition(FVector(25, 0, 75))));
}

TEST_F(Signs, WhoComesLaterSeesThePoleInTheScaleOfItsSign)
{
	AKRBuildableWidgetSign* const Sign = PutSign(Server, 0, TEXT("/Tests/Signs/Build_BoardOnThickPole"));
	Sign->mSignPoles.Add(SpawnBuilding<AKRBuildableSignSupport>(
		Server, TEXT("Signs/Build_SignPost"), Site, [](AKRBuildable& Pole) { Pole.SetBuiltWithRecipe(LoadContentClass(TEXT("Signs/Recipe_SignPost"))); }));
	for (const int32 Seed : { 1, 2, 3 })
	{
		// On a bad line, the sign may arrive before its pole.
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(Seed) });
		FTestWorld& Latecomer = OpenClient(Server, TEXT("?Name=Ada"));
		const auto HasScaledPole = [&]
		{
			// The checks run from the outside in, because the sign can arrive with a list whose
			// entry is still null until the pole follows.
			const AKRBuildableWidgetSign* const Copy = SignAt(Latecomer, 0);
			return Copy && Copy->mSignPoles.Num() == 1 && Copy->mSignPoles[0] && Copy->mSignPoles[0]->GetPoleScale() == Sign->mPoleScale;
		};
		EXPECT_TRUE(AdvanceUntil(HasScaledPole, 10)) << Seed;
		CloseWorld(Latecomer);
	}
}

TEST_F(Signs, APoleStandsWhereThePlayerAimsAlsoBesideABuilding)
{
	// Only a building with a clearance lines up with others.
	AKRBuildable* const Post = LoadContentClass(TEXT("Signs/Build_SignPost"))->GetDefaultObject<AKRBuildable>();
	FKRClearanceData Clearance;
	Clearance.ClearanceBox = FBox(FVector(-50, -50, 0), FVector(50, 50, 300));
	Post->AddClearanceData(Clearance);
	Put(TEXT("Machines/Build_Smelter"), Site);
	AddAda();
	Ada.Gun->Hold(TEXT("Signs/Recipe_SignPost"))->SetUseAutomaticClearanceSnapping(true);
	const FVector Aim = Site + FVector(230, 130, 0);
	Ada.Gun->AimAt(Aim);
	EXPECT_LT(FVector::Dist2D(Ada.GetHologram()->GetActorLocation(), Aim), 1.0);
	Post->ResetClearanceData();
}

TEST_F(Signs, UnderAFoundationTheSignHangsFromItsPole)
{
	Put(TEXT("Architecture/Build_Slab"), Site + FVector(0, 0, 1000));
	const FVector Underside = Site + FVector(0, 0, 950);
	AddAda();
	Ada.Gun->Hold(TEXT("Signs/Recipe_NoticeBoard"));
	Ada.Gun->AimAt(Underside, Underside - FVector(0, 0, 500));
	ASSERT_FALSE(Ada.Click());
	// The height is negative because the pole grows downwards; -390 snaps to a length of 400. Its
	// end lies 400 below the slab and the sign's centre 50 above that end, which gives the 350
	// expected below.
	Ada.AimAtHeight(Underside, -390);
	ASSERT_TRUE(Ada.Click());
	const AKRBuildableWidgetSign* const Board = Ada.Build<AKRBuildableWidgetSign>();
	ASSERT_EQ(Board->mSignPoles.Num(), 1);
	EXPECT_EQ(Board->mSignPoles[0]->mHeight, 400.f);
	EXPECT_TRUE(IsNear(Board->mSignPoles[0]->GetActorUpVector(), FVector::DownVector));
	// The sign stays upright, with its lower edge at the end of the pole.
	EXPECT_TRUE(IsNear(Board->GetActorLocation(), Underside - FVector(0, 0, 350)));
}

TEST_F(Signs, OnAWallTheSignHasNoPoleAndFacesThePlayer)
{
	Put(TEXT("Architecture/Build_Wall"), Site);
	AddAda();
	Ada.Gun->Hold(TEXT("Signs/Recipe_NoticeBoard"));
	Ada.Gun->AimAt(Site + FVector(0, 0, 200), Site + FVector(500, 0, 200));
	// One click is enough on a wall, as there is no pole whose height must be chosen.
	ASSERT_TRUE(Ada.Click());
	const AKRBuildableWidgetSign* const Board = Ada.Build<AKRBuildableWidgetSign>();
	EXPECT_TRUE(Board->mSignPoles.IsEmpty());
	// A sign's face looks along its right vector, and Ada stands on the +X side of the wall.
	EXPECT_TRUE(IsNear(Board->GetActorRightVector(), FVector::ForwardVector));
	EXPECT_TRUE(IsNear(Board->GetActorUpVector(), FVector::UpVector));
	EXPECT_TRUE(IsNear(Board->GetActorLocation(), Site + FVector(35, 0, 200)));
}

TEST_F(Signs, AnAttachmentPointTakesOnlyASignThatFits)
{
	Put(TEXT("Signs/Build_SpeedPost"), Site);
	AddAda();
	// The sign that fits comes last, because the click after the loop builds what the gun holds
	// then. When it fits, the hologram leaves the aimed height of 120 for the attachment point at
	// 100.
	for (const auto& [Recipe, bFits] : { std::pair(TEXT("Signs/Recipe_NoticeBoard"), false), std::pair(TEXT("Signs/Recipe_Plaque"), true) })
	{
		Ada.Gun->Hold(Recipe);
		Ada.Gun->AimAt(Site + FVector(0, 0, 120), Site + FVector(0, 500, 120));
		EXPECT_EQ(bool(IsNear(Ada.GetHologram()->GetActorLocation(), Site + FVector(0, 18, 100))), bFits) << TCHAR_TO_UTF8(Recipe);
	}
	ASSERT_TRUE(Ada.Click());
	EXPECT_TRUE(Ada.Build<AKRBuildableWidgetSign>()->mSignPoles.IsEmpty());
}
