#pragma once

#include <filesystem>
#include <string>
#include <vector>

/**
 * A copy of the sample game's content and configuration, which a test alters as the designers of a studio do between two releases.
 *
 * A process reads its content once, and a mistake may end it. So the test runs a second time in a process of its own, which plays with the altered project:
 *
 *     if (FAlteredProject::IsPlayed())
 *     {
 *         ... // play
 *         return;
 *     }
 *     FAlteredProject Project;
 *     ... // alter its files
 *     EXPECT_EQ(Project.Play(), "");
 */
class FAlteredProject
{
public:
	FAlteredProject();
	~FAlteredProject();
	FAlteredProject(const FAlteredProject&) = delete;
	FAlteredProject& operator=(const FAlteredProject&) = delete;

	const std::filesystem::path& GetFolder() const { return Folder; }
	/** Returns the file of a package, such as "Machines/Build_Smelter". */
	std::filesystem::path GetContentFile(const std::string& Package) const { return Folder / "Content" / (Package + ".txt"); }

	/** Adds lines, such as "mStackSize=SS_ONE", to the class of a package. They replace what it has set before. */
	void AddToClass(const std::string& Package, const std::string& Lines) const;
	/** Texts, each with the one that takes its place. */
	using FReplacements = std::vector<std::pair<std::string, std::string>>;
	/** Replaces texts in all files of the content and the configuration. */
	void ReplaceEverywhere(const FReplacements& Replacements) const;

	/**
	 * Runs the current test in a process that plays with this project, and whose FRounds begin with the given round. Returns nothing if it passes, and otherwise
	 * the end of its output.
	 */
	std::string Play(int Round = 0) const;

	/** Returns whether this process plays with an altered project. Its folder is then the project's, where the test that has made it can leave files. */
	static bool IsPlayed();

	static std::string Read(const std::filesystem::path& File);
	static void Write(const std::filesystem::path& File, const std::string& Text);

private:
	std::filesystem::path Folder;
};
