/*
 * Draws small track layouts and checks into which blocks their signals cut them. All cases stand
 * side by side in one world and are built by a single tick; then each is compared with a picture
 * of its blocks and with the validation of each block in its track graph.
 */
#include "Buildings.h"
#include "RailroadDrawing.h"

namespace
{
	using enum ERailroadBlockValidation;

	struct FSignals : FBuildingFixture
	{
		FTestWorld& World = Open();
		AKRRailroadSubsystem* Railroad = AKRRailroadSubsystem::Get(World.Get());

		TArray<ERailroadBlockValidation> GetValidations(const FRailroadDrawing& Drawing, int32 Row, int32 Column) const
		{
			TArray<ERailroadBlockValidation> Validations;
			// One track is enough to find the graph, and with it the blocks of the whole layout.
			// The order is that of the graph, and the comparison below depends on it.
			for (const TSharedPtr<FKRRailroadSignalBlock>& Block : Railroad->FindTrackGraph(Drawing.GetTrack(Row, Column)->GetTrackGraphID())->SignalBlocks)
				Validations.Add(Block->GetBlockValidation());
			return Validations;
		}
	};

	TEST_F(FSignals, SignalsCutTheTracksIntoBlocks)
	{
		struct FCase
		{
			const char* Name;
			TArray<FString> Rows;
			TArray<FString> Blocks;
			TArray<ERailroadBlockValidation> Validations;
		};
		// In the pictures, a small letter is a block, a dot a track without one, and C or S a
		// signal at clear or stop. For example, "+->->-+" becomes "+.CaSb+": the second signal is
		// the exit of block a, but block b has none.
		const FCase Cases[] = {
			{ "Without signals, there are no blocks", { "+-+-+" }, { "+.+.+" }, {} },
			{ "A signal needs another one behind it", { "+->-+-+" }, { "+.Sa+a+" }, { RBV_NoExitSignals } },
			{ "The last signal of a line has no exit", { "+->->-+" }, { "+.CaSb+" }, { RBV_Valid, RBV_NoExitSignals } },
			{ "Signals on both sides of a joint are each other's exit", { "+-:-+" }, { "+bCa+" }, { RBV_Valid, RBV_Valid } },
			{ "Nobody gets out between two signals that lead in", { "+->-<-+" }, { "+.SaS.+" }, { RBV_NoExitSignals } },
			{ "A ring with one signal leads into itself", { " +->-+", "(     )", " +-+-+" }, { " +aSa+", "a     a", " +a+a+" }, { RBV_ContainsLoop } },
			{ "A ring with two signals has two blocks", { " +->-+", "(     )", " +-<-+" }, { " +bCa+", "b     a", " +bCa+" }, { RBV_Valid, RBV_Valid } },
			{ "Both kinds of signals lead into the first block", { "+->-;-+" }, { "+.SaSb+" }, { RBV_ContainsMixedEntrySignals, RBV_Valid } },
			{ "A path block shows stop until a train has reserved it", { "+-}-;-+" }, { "+.SaSb+" }, { RBV_Valid, RBV_Valid } },
			{ "The branches of a switch share a block", { "+->-+-+->-:-+", "     \\", "      +->-:-+" }, { "+.Ca+a+aCbCc+", "     a", "      +aCdCe+" },
				{ RBV_Valid, RBV_Valid, RBV_Valid, RBV_Valid, RBV_Valid } },
			{ "Tracks that cross share a block", { "+->-+ +->-:-+", "     X", "+->-+ +->-:-+" }, { "+.Cc+ +cCaCb+", "     c", "+.Cc+ +cCdCe+" },
				{ RBV_Valid, RBV_Valid, RBV_Valid, RBV_Valid, RBV_Valid } },
		};
		TArray<FRailroadDrawing> Drawings;
		// Each layout lies 20000 units beside the one before, so that none connects to another.
		for (const FCase& Case : Cases)
			Drawings.Emplace(World, Case.Rows, FVector(0.0, 20000.0 * Drawings.Num(), 0.0));
		Tick();
		for (int32 Index = 0; Index < Drawings.Num(); ++Index)
		{
			SCOPED_TRACE(Cases[Index].Name);
			EXPECT_EQ(FString::Join(Drawings[Index].DrawBlocks(), TEXT("\n")), FString::Join(Cases[Index].Blocks, TEXT("\n")));
			// The rows of the two rings, cases 5 and 6, begin with a space, so their first track
			// is at column 2. A case inserted before them shifts these indices.
			EXPECT_EQ(GetValidations(Drawings[Index], 0, Index == 5 || Index == 6 ? 2 : 1), Cases[Index].Validations);
		}
	}
}
