/*
 * Runs the game on altered projects and expects Play to return an empty text. Each test first asks
 * IsPlayed; if that is true, it only plays for some seconds and returns, and otherwise it alters a
 * project and calls Play.
 */
#include "GuestsFixture.h"
#include "Mistakes.h"
#include "Rounds.h"

using Designers = FGuestsFixture;

/** With TEST_ROUNDS=0, it runs until every property has had its turn. */
TEST_F(Designers, MakeMistakesThatNeitherStopNorHangTheGame)
{
	if (FAlteredProject::IsPlayed())
	{
		PlayForSomeSeconds();
		return;
	}
	const FMistakes Mistakes;
	const FRounds Rounds(4);
	// The end counts from First, so a sweep that starts at round 5 and needs 30 rounds stops
	// before 35. It still meets every property, because Make wraps around at the end of its list.
	const int32 End = Rounds.Num > 0 ? Rounds.End : Rounds.First + Mistakes.GetNumRoundsForAll();
	for (int32 Round = Rounds.First; Round < End; ++Round)
	{
		const FAlteredProject Project;
		const std::string Made = Mistakes.Make(Project, Round);
		EXPECT_EQ(Project.Play(), "") << "in round " << Round << " with these mistakes:\n" << Made;
	}
}

TEST_F(Designers, MayLeaveOutWhatTheGameBuildsOn)
{
	if (FAlteredProject::IsPlayed())
	{
		PlayForSomeSeconds();
		return;
	}
	const FAlteredProject Project;
	Project.AddToClass("Character/Char_Player", "mFoliagePickupProxyClass=None");
	Project.AddToClass("Factory/FactorySettings", "mBuildGuideMesh=None\nmClearanceMesh=None");
	Project.AddToClass("Player/GameMode", "GameStateClass=None");
	Project.AddToClass("Railroad/RailroadSubsystem", "mTrainClass=None");
	const auto Bundle = Project.GetContentFile("World/Bundle_Market");
	// The line lands in the last section of the file. The line break before it keeps it apart from
	// a last line that has none.
	FAlteredProject::Write(Bundle, FAlteredProject::Read(Bundle) + "\nmContentBundleDescriptor=None\n");
	for (const char* const Package : { "Effects/Effect_Build", "Generators/Desc_Lignite", "Progression/Desc_Coupon", "Progression/SinkTables" })
	{
		EXPECT_TRUE(std::filesystem::remove(Project.GetContentFile(Package))) << Package;
	}
	EXPECT_EQ(Project.Play(), "");
}

TEST_F(Designers, MayForgetTheCharacterOfThePlayers)
{
	if (FAlteredProject::IsPlayed())
	{
		PlayForSomeSeconds();
		return;
	}
	const FAlteredProject Project;
	Project.AddToClass("Player/GameMode", "DefaultPawnClass=None");
	EXPECT_EQ(Project.Play(), "");
}
