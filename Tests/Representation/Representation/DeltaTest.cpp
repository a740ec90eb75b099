/*
 * Tests how the representations of one world's manager reach another manager as deltas. A test
 * changes pins on Server, takes a delta from Line.Write() and hands it to Receiver through
 * Line.Read(). The line remembers the state of its last write, so each delta builds on the ones
 * before, and most tests drain the first deltas before they measure a change. The later tests
 * build deltas by hand, or cut and damage real ones, to see what the reader refuses and what it
 * leaves intact.
 */
#include "Representation/KRRadarTowerRepresentation.h"
#include "Representation/KRWarningIndicatorRepresentation.h"
#include "RepresentationFixture.h"
#include "UObject/UnrealType.h"
#include "ValueOf.h"

namespace
{
	class FDeltaTest : public FRepresentationFixture
	{
	protected:
		TArray<AMapPin*> SpawnPins(int32 Num, bool bIsStatic)
		{
			TArray<AMapPin*> Pins;
			while (Pins.Num() < Num)
			{
				// The count so far is the Y offset, so no two pins share a place.
				Pins.Add(SpawnPin(Server, FarAway + FVector(0, Pins.Num(), 0), bIsStatic));
			}
			return Pins;
		}

		/** Writes and reads until the writer is silent. Returns the counts of each delta as "removals/representations/positions". */
		FString Drain()
		{
			TArray<FString> Counts;
			// The cap of 50 ends the loop if the writer never falls silent, so the test fails on
			// the string instead of hanging.
			for (TOptional<FDelta> Delta = Line.Write(); Delta.IsSet() && Counts.Num() < 50; Delta = Line.Write())
			{
				EXPECT_TRUE(Line.Read(Receiver, *Delta));
				// The count of positions stands behind the representations, which Describe cannot
				// skip, so it is known only if there are none.
				const FString Positions = Delta->NumRepresentations == 0 ? FString::FromInt(Delta->NumPositions) : FString(TEXT("?"));
				Counts.Add(FString::Printf(TEXT("%d/%d/%s"), Delta->NumRemovals, Delta->NumRepresentations, *Positions));
			}
			return FString::Join(Counts, TEXT(" "));
		}

		FTestWorld& Server = Open();
		FTestWorld& Receiver = Open();
		// Must stay below Server, because members are initialized in the order of their
		// declaration.
		FDeltaLine Line{ Server };
	};
}

TEST_F(FDeltaTest, RepresentationsAndRemovalsGoOutWithinTheirBudgetsAndOnlyOnce)
{
	const TArray<AMapPin*> Pins = SpawnPins(100, true);
	// A delta takes at most 32 representations: 100 = 32 + 32 + 32 + 4.
	EXPECT_EQ(Drain(), TEXT("0/32/? 0/32/? 0/32/? 0/4/?"));
	ASSERT_EQ(RepresentationsOf(Receiver).Num(), 100);
	// When the first 32 have left the queue, entries 68 to 99 fill the gap, so the second delta
	// begins with pin 68.
	EXPECT_EQ(RepresentationsOf(Receiver)[32]->GetRealActor(), Pins[68]) << "the last entries move to the front";
	Advance(2.0);
	EXPECT_EQ(Drain(), TEXT("")) << "static representations have no positions";

	for (int32 Count = 0; Count < 5; ++Count)
	{
		Pins[7]->UpdateRepresentation();
	}
	// This pin comes and goes between two writes and leaves no trace. The five updates of pin 7
	// merge into the one representation that is counted.
	SpawnPin(Server)->Destroy();
	EXPECT_EQ(Drain(), TEXT("0/1/?"));

	// An update that is still queued when its pin is destroyed is dropped. Only removals go out,
	// at most 64 in a delta: 100 = 64 + 36.
	Pins[0]->UpdateRepresentation();
	for (AMapPin* Pin : Pins)
	{
		Pin->Destroy();
	}
	EXPECT_EQ(Drain(), TEXT("64/0/0 36/0/0"));
	EXPECT_EQ(RepresentationsOf(Receiver).Num(), 0);
}

TEST_F(FDeltaTest, RepresentationThatGoesWhileItIsQueuedIsNeitherSentNorRemoved)
{
	const TArray<AMapPin*> Pins = SpawnPins(33, true);
	// The first delta takes 32 of the 33, so the last pin's representation is still queued when
	// the pin goes.
	Line.Read(Receiver, *Line.Write());
	Pins.Last()->Destroy();

	const FLogLines Log;
	EXPECT_EQ(Drain(), TEXT("0/1/?"));
	EXPECT_EQ(Log.Count(TEXT("not in the active representation list anymore")), 1);
	EXPECT_EQ(RepresentationsOf(Receiver).Num(), 32);
}

TEST_F(FDeltaTest, EachCycleVisitsAllMovingRepresentationsAndSurvivesRemovals)
{
	const TArray<AMapPin*> Pins = SpawnPins(150, false);
	Drain();
	for (AMapPin* Pin : Pins)
	{
		Pin->SetActorLocation(FVector(1, 2, 3));
	}
	Advance(1.1);
	// A delta takes at most 64 positions, so a round over 150 needs three: 64 + 64 + 22.
	EXPECT_EQ(Drain(), TEXT("0/0/64 0/0/64 0/0/22"));
	for (UKRActorRepresentation* Representation : RepresentationsOf(Receiver))
	{
		EXPECT_EQ(ValueOf<FVector>(Representation, TEXT("mActorLocation")), FVector(1, 2, 3));
	}

	// The cursor stands at 64 when all but 10 representations go.
	Advance(1.1);
	Line.Write();
	for (int32 Index = 10; Index < Pins.Num(); ++Index)
	{
		Pins[Index]->Destroy();
	}
	// The 140 removals go out as 64 + 64 + 12. The interrupted round sends no more positions, and
	// the next one covers the 10 that are left.
	EXPECT_EQ(Drain(), TEXT("64/0/0 64/0/0 12/0/0"));
	Advance(1.1);
	EXPECT_EQ(Drain(), TEXT("0/0/10"));
}

TEST_F(FDeltaTest, RepresentationThatWasWrittenWholeSendsOneBitAsItsPosition)
{
	AMapPin* Pin = SpawnPin(Server, FarAway, false);
	Drain();
	Pin->UpdateRepresentation();
	// No round of positions is due so soon after the drain, so this is the size without any
	// position.
	const int64 RepresentationAlone = Line.Write()->NumBits;

	Advance(1.1);
	Pin->UpdateRepresentation();
	// Here a round is due as well, but the pin's turn costs only a cleared bit, with no
	// identifier, location or rotation behind it.
	EXPECT_EQ(Line.Write()->NumBits, RepresentationAlone + 1);
}

TEST_F(FDeltaTest, ArraysAreAcceptedUpToAThousandElements)
{
	AMapPin* Pin = SpawnPin(Server, FarAway, true, UListRepresentation::StaticClass());
	// The 3 in the middle gives the receiver a known small array, which must still be there after
	// 1001 elements are refused.
	for (const int32 Num : { 1000, 3, 1001 })
	{
		CastChecked<UListRepresentation>(RepresentationsOf(Server)[0])->Values.Init(7, Num);
		Pin->UpdateRepresentation();
		EXPECT_EQ(Line.Read(Receiver, *Line.Write()), Num <= 1000);
		EXPECT_EQ(CastChecked<UListRepresentation>(RepresentationsOf(Receiver)[0])->Values.Num(), Num <= 1000 ? Num : 3);
	}
}

TEST_F(FDeltaTest, WrongCountsAndClassesEndTheReadAndUnknownIdentifiersDoNot)
{
	SpawnPin(Server);
	Drain();
	FGuid Known = RepresentationsOf(Server)[0]->GetRepresentationID();
	FGuid Unknown(1, 2, 3, 4);

	// Builds a delta of bare counts, in the order removals, representations, positions, with no
	// entries behind them.
	const auto Counts = [&](std::initializer_list<int32> Values)
	{
		FNetBitWriter Writer(Line.GetMap(), 1024);
		for (int32 Value : Values)
		{
			Writer << Value;
		}
		return FDeltaLine::Describe(Writer);
	};
	// Even a count of 1 fails, since the bits run out: after { 1, 0, 0 } only 64 bits remain for
	// an identifier of 128.
	for (const int32 Count : { -1, 1, MAX_int32, MIN_int32 })
	{
		EXPECT_FALSE(Line.Read(Receiver, Counts({ Count, 0, 0 })));
		EXPECT_FALSE(Line.Read(Receiver, Counts({ 0, Count, 0 })));
		EXPECT_FALSE(Line.Read(Receiver, Counts({ 0, 0, Count })));
	}

	const struct
	{
		FGuid ID;
		UObject* Class;
		const TCHAR* Warning;
	} Cases[] = {
		{ Unknown, nullptr, TEXT("Failed to read representation class") },
		{ Unknown, AActor::StaticClass(), TEXT("Failed to create replicated representation") },
		{ Unknown, UKRWarningIndicatorRepresentation::StaticClass(), TEXT("Failed to create replicated representation") },
		{ Known, UListRepresentation::StaticClass(), TEXT("Representation class mismatch") },
	};
	// Variables rather than literals, because the writer's operator takes its argument by
	// reference.
	int32 Zero = 0, One = 1;
	// A copy, since the writer needs values that are not const.
	for (auto Case : Cases)
	{
		FNetBitWriter Writer(Line.GetMap(), 1024);
		Writer << Zero << One << Case.ID << Case.Class << Zero;
		const FLogLines Log;
		EXPECT_FALSE(Line.Read(Receiver, FDeltaLine::Describe(Writer)));
		EXPECT_EQ(Log.Count(Case.Warning), 1);
	}

	FNetBitWriter Writer(Line.GetMap(), 1024);
	FVector Location = FVector::OneVector;
	FRotator Rotation = FRotator::ZeroRotator;
	Writer << One << Unknown << Zero << One;
	// A set bit announces an identifier, a location and a rotation. The reader has to consume all
	// three even if it does not know the identifier.
	Writer.WriteBit(1);
	Writer << Unknown << Location << Rotation;
	EXPECT_TRUE(Line.Read(Receiver, FDeltaLine::Describe(Writer)));
	EXPECT_EQ(RepresentationsOf(Receiver).Num(), 1);
}

TEST_F(FDeltaTest, CutOffDeltasFailAndDamagedOnesDoNoHarm)
{
	AMapPin* Gone = SpawnPin(Server);
	SpawnPin(Server, FarAway, false);
	Drain();
	Gone->Destroy();
	SpawnPin(Server, FarAway, true, UKRRadarTowerRepresentation::StaticClass());
	CastChecked<UKRRadarTowerRepresentation>(RepresentationsOf(Server).Last())->UpdateScannedActors({ { LoadContentClass(TEXT("Items/Desc_TinOre")), 2 } });
	AMapPin* Listed = SpawnPin(Server, FarAway, true, UListRepresentation::StaticClass());
	Listed->Label = TEXT("Three values");
	CastChecked<UListRepresentation>(RepresentationsOf(Server).Last())->Values = { 1, 2, 3 };
	Listed->UpdateRepresentation();
	Advance(1.1);
	const FDelta Whole = *Line.Write();

	// The condition shortens the delta before each pass, so the cuts run from one bit missing down
	// to no bits at all.
	for (FDelta Cut = Whole; --Cut.NumBits >= 0;)
	{
		ASSERT_FALSE(Line.Read(Receiver, Cut)) << Cut.NumBits;
	}
	// The failed reads may have applied the beginning of the delta, yet the whole one must still
	// succeed. It leaves the moving pin, the tower and the list.
	ASSERT_TRUE(Line.Read(Receiver, Whole));
	EXPECT_EQ(RepresentationsOf(Receiver).Num(), 3);

	for (int64 Bit = 0; Bit < Whole.NumBits; ++Bit)
	{
		FDelta Damaged = Whole;
		// Flips one bit, counted from the lowest of each byte: bit 10 is in byte 1 under the mask
		// 4. The result of the read is ignored, because a changed value can still form a valid
		// delta.
		Damaged.Bytes[int32(Bit / 8)] ^= uint8(1 << Bit % 8);
		Line.Read(Receiver, Damaged);
	}
	// Asks the manager for all types, as damage may have changed a representation's type. The list
	// and the lookup by identifier must still agree.
	for (const UKRActorRepresentation* Representation : ManagerOf(Receiver)->GetAllRepresentations())
	{
		EXPECT_EQ(ManagerOf(Receiver)->FindReplicatedRepresentation(Representation->GetRepresentationID()), Representation);
		EXPECT_TRUE(!Representation->GetRealActor() || Representation->GetRealActor()->IsA<AActor>());
		EXPECT_EQ(Representation->GetRepresentationTexture(), nullptr) << "the server has named no texture";
	}
}
