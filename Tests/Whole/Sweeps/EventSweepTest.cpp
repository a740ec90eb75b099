/*
 * Binds events of the content to the functions of URudeAnswers and expects the game to play on
 * without complaint. The test body has two roles. Outside an altered project it loads all content,
 * writes the bindings into a fresh project for each round and plays that. Inside the played
 * project IsPlayed is true, and the same body starts the answers while the guests play. The round
 * seeds both the choice of events and the answers, so a round can be repeated.
 */
#include "Containers/StringConv.h"
#include "GuestsFixture.h"
#include "Rounds.h"
#include "RudeAnswers.h"
#include "UObject/ContentFiles.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Returns the answer whose parameters are those of the event, or null. */
	const UFunction* FindAnswer(const UFunction& Event)
	{
		const auto Fits = [&Event](const UFunction& Answer)
		{
			// The first parameter of an answer has no counterpart in the event, so an event with
			// one float fits an answer that takes something else first and then a float.
			const FField* Given = Answer.ChildProperties ? Answer.ChildProperties->Next : nullptr;
			const FField* Wanted = Event.ChildProperties;
			for (; Given && Wanted && static_cast<const FProperty*>(Wanted)->SameType(static_cast<const FProperty*>(Given));
				Given = Given->Next, Wanted = Wanted->Next)
			{
			}
			return !Given && !Wanted;
		};
		for (const UFunction* const Answer : TFieldRange<UFunction>(URudeAnswers::StaticClass()))
		{
			if (Answer->GetName().StartsWith(TEXT("Answer")) && Fits(*Answer))
			{
				return Answer;
			}
		}
		return nullptr;
	}

	/** Lets each class of the content answer some of its events. Returns how many. */
	int32 AnswerEvents(const FAlteredProject& Project, int32 Round)
	{
		FRandomStream Random(SeedOf(Round * 7919 + 1));
		TMap<FName, bool> Chosen;
		int32 NumAnswers = 0;
		TArray<UClass*> Classes;
		GetDerivedClasses(UObject::StaticClass(), Classes);
		Classes.RemoveAll([](const UClass* Class) { return !Class->GetPathName().StartsWith(TEXT("/Game/")); });
		// GetDerivedClasses promises no order, and the draws below must fall on the same events
		// for the same seed.
		Classes.Sort([](const UClass& A, const UClass& B) { return A.GetPathName() < B.GetPathName(); });
		for (const UClass* const Class : Classes)
		{
			const auto File = Project.GetContentFile(TCHAR_TO_UTF8(*Class->GetOutermost()->GetName().Mid(6)));
			std::string Text = FAlteredProject::Read(File);
			for (const UFunction* const Event : TFieldRange<UFunction>(Class))
			{
				const bool bIsQuestion = Event->HasAnyFunctionFlags(FUNC_Const) || Event->GetReturnProperty();
				const UFunction* const Answer = Event->HasAnyFunctionFlags(FUNC_BlueprintEvent) && !bIsQuestion ? FindAnswer(*Event) : nullptr;
				const std::string Heading = "[Event " + std::string(TCHAR_TO_UTF8(*Event->GetName())) + " ";
				// The range includes inherited events, so a name can come up twice for one class.
				// The space that ends the heading keeps a name from matching a longer one.
				if (!Answer || Text.find(Heading) != Text.npos)
				{
					continue;
				}
				// The first draw for a name, one chance in three, holds for every later class. The
				// argument is evaluated each time, so known names use up a draw too.
				bool& bIsChosen = Chosen.FindOrAdd(Event->GetFName(), Random.RandHelper(3) == 0);
				if (bIsChosen)
				{
					Text += "\n" + Heading + "Function=/Script/TestSweeps.RudeAnswers:" + TCHAR_TO_UTF8(*Answer->GetName()) + "]\n";
					++NumAnswers;
				}
			}
			FAlteredProject::Write(File, Text);
		}
		return NumAnswers;
	}
}

using RudeContent = FGuestsFixture;

TEST_F(RudeContent, MayDoAnythingWhenTheGameCallsItsEvents)
{
	const FRounds Rounds(3);
	if (FAlteredProject::IsPlayed())
	{
		const auto Begin = [&Rounds] { URudeAnswers::Begin(SeedOf(Rounds.First + 1)); };
		if (Rounds.First % 2 == 1)
		{
			Begin(); // The content is rude while the map opens, too.
		}
		PlayForSomeSeconds(Begin);
		return;
	}
	// GetDerivedClasses finds only loaded classes, so this must precede AnswerEvents.
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/")), 0);
	for (int32 Round = Rounds.First; Round < Rounds.End; ++Round)
	{
		const FAlteredProject Project;
		EXPECT_GT(AnswerEvents(Project, Round), 0);
		EXPECT_EQ(Project.Play(Round), "") << "in round " << Round;
	}
}
