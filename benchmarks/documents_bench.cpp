/*
 * Measures how long it takes to build the printed documents of a single sample job, with no shop
 * or store behind it. Each benchmark prepares the sample's records once, ahead of the timed loop,
 * and then builds the same document from them again and again. The variants differ in the kind of
 * document, the number of photos and the number of lines.
 */
#include <benchmark/benchmark.h>

#include <QApplication>

#include "reports/job_documents.h"
#include "reports/sample_job.h"

static void buildDocument(benchmark::State& state, JobDoc kind, int photos) {
    SampleJob sample;
    sample.addPicture("photo.jpg", photoOf(Qt::darkCyan));
    // All photos name the one picture added above; with 0 the list is empty.
    sample.records.job.photos = QList<JobPhoto>(photos, JobPhoto{.file = "photo.jpg"});
    for (auto _ : state) benchmark::DoNotOptimize(kind.build(sample.records));
}
BENCHMARK_CAPTURE(buildDocument, receipt, JobDoc::intake, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(buildDocument, receiptWithSixPhotos, JobDoc::intake, 6)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(buildDocument, label, JobDoc::label, 0)->Unit(benchmark::kMillisecond);

static void buildLongQuote(benchmark::State& state) {
    SampleJob sample;
    sample.records.job.lineItems = QList<LineItem>(150, {.description = "Spare part", .qty = 1, .unitPrice = 10});
    for (auto _ : state) benchmark::DoNotOptimize(JobDoc(JobDoc::quote).build(sample.records));
}
BENCHMARK(buildLongQuote)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
